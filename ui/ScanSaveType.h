// Asks which of the two scans is to be saved: the C-scan or the B-scan.
#pragma once

#include "base/DialogNC.h"
#include "ui/SmallButton.h"

class CDLG_ScanSaveType : public CDialogNC {
 public:
    enum Choice { None = 0, CScan = 1, BScan = 2 };

    explicit CDLG_ScanSaveType(CWnd* parent = nullptr);
    Choice GetChoice() const { return m_choice; }  // after the run

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    void Choose(Choice choice);

    CSmallButton m_cScan, m_bScan, m_cancel;
    Choice m_choice = None;
};
