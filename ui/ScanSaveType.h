// Asks which of the two scans is to be saved: the C-scan or the B-scan.
#pragma once

#include "ui/TwoChoices.h"

class CDLG_ScanSaveType : public CDLGT_TwoChoices {
 public:
    enum Choice { None = 0, CScan = 1, BScan = 2 };

    explicit CDLG_ScanSaveType(CWnd* parent = nullptr);
    Choice GetChoice() const { return static_cast<Choice>(GetAnswer()); }  // after the run

 protected:
    bool OnInitDialog() override;
};
