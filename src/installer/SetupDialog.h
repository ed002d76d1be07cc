// The installer's one window: logo, status, progress, Install and Exit. The main function owns it and runs it modally.
#pragma once

#include "installer/SetupScript.h"
#include "platform/Dialog.h"
#include "platform/ProgressCtrl.h"
#include "platform/Static.h"
#include "platform/UiHost.h"
#include "ui/SmallButton.h"

class CKORVELVorlSetupDlg : public CDialog {
 public:
    enum ControlId { IdLogo = 1000, IdStatus, IdStage, IdProgress, IdInstall, IdExit };

    explicit CKORVELVorlSetupDlg(const QString& payload);  // the native folder of the unpacked files and their script
    ~CKORVELVorlSetupDlg() override { DestroyWindow(); }

    void OnOK() override { OnInstall(); }
    void OnCancel() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnPaint(QPainter& painter) override;
    ControlColors OnCtlColor(const CWnd& control) override;

 private:
    enum class State { Damaged, Ready, Installing, Finished };

    void LayoutControls(QSize logo);
    void Enter(State state, const QString& status);
    void OnInstall();
    bool RemoveIncompatible();  // false: one of them stays
    void StepProgress(const QString& stage);
    void Tell(const QString& text, BoxIcon icon);

    const QString m_payload;
    const std::optional<SetupScript> m_script;
    const QString m_caption;
    State m_state = State::Damaged;

    CStatic m_logo, m_status, m_stage;
    CProgressCtrl m_progress;
    CSmallButton m_install, m_exit;
};
