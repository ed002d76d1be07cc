// Asks which of the two scans is to be saved: the C-scan or the B-scan.
#pragma once

#include "ui/TwoChoices.h"

class CDLG_ScanSaveType : public CDLGT_TwoChoices {
 public:
    enum Choice { CScan, BScan };

    explicit CDLG_ScanSaveType(CWnd* parent = nullptr);
    std::optional<Choice> GetChoice() const { return GetAnswer<Choice>(); }

 protected:
    bool OnInitDialog() override;
};
