// Asks for another gain of a stored scan, near the one at which it was recorded. AskScanGain runs it. Ends with OK only
// when the set-up has got another gain.
#pragma once

#include "ui/CaptionDialog.h"
#include "ui/ParamControl.h"
#include "ui/ParamKeys.h"

class ScanSetup;

class CDLG_GainChange : public CDialogNC {
 public:
    enum ControlId { IdGain = 1016, IdApply = 1046, IdCancel = 1076 };

    CDLG_GainChange(ScanSetup& setup, float recordedGain);
    ~CDLG_GainChange() override { DestroyWindow(); }

    void OnOK() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnCommand(int id, int code, CWnd* control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    ScanSetup& m_setup;
    CPulrecParam m_gain;
    CParamControl m_control;
    ParamKeys m_keys;
    CSmallButton m_cancel, m_apply;
};
