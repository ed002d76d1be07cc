// Sets up the external trigger box and shows what it does: connection, level of its input, triggers since the opening.
// RunTriggerSettings runs it. The box is polled meanwhile; every way of closing it by hand saves.
#pragma once

#include "link/DataTarget.h"
#include "platform/Static.h"
#include "ui/CaptionDialog.h"
#include "ui/ParamControl.h"
#include "ui/ParamKeys.h"

class CDLG_ExternalTrigger : public CDialogNC {
 public:
    enum ControlId { IdLogic = 1016, IdDuration, IdActive = 1358, IdConnection, IdLevel, IdEvents, IdResetCounter };

    CDLG_ExternalTrigger();
    ~CDLG_ExternalTrigger() override { DestroyWindow(); }

    void OnOK() override;
    void OnCancel() override { OnOK(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnTimer(int id) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    void LoadSettings();
    void ShowStatus();

    CPulrecParam m_logic, m_duration;
    int m_events = 0;
    std::optional<DataTarget> m_dataTarget;

    CParamControl m_logicControl, m_durationControl;
    ParamKeys m_keys;
    CButton m_active{ButtonKind::CheckBox};
    CStatic m_connectionLine, m_levelLine, m_eventsLine;
    CSmallButton m_resetCounter, m_ok;
};
