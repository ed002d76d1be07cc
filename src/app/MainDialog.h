// The full-screen main window: shows exactly one screen at a time and changes it when the screen says that it has
// ended. The application object owns it; the program ends when it closes.
#pragma once

#include <functional>

#include "app/Screens.h"
#include "ui/BaseDialog.h"
#include "ui/NoDataSign.h"

class CKORVELVorlDlg : public CBaseDialog {
 public:
    using ScreenMaker = std::function<OwnedWindow<CChildDialog>(const NextScreen&, CWnd*)>;
    explicit CKORVELVorlDlg(ScreenMaker maker = MakeScreen, std::function<bool()> isLinkUp = IsSessionUp);

    bool Open();  // fills the screen, shows the connect screen
    // The program's loop, until the window is gone. When somebody else ends the loop (QCoreApplication::exit), open
    // dialogs are cancelled, then the window closes as after EXIT, but asks neither the screen nor the operator.
    void Run();
    CChildDialog* GetScreen() const { return m_screen.get(); }

 protected:
    bool OnInitDialog() override;
    void OnSize(int width, int height) override;
    void OnActivate(bool active) override;
    void OnTimer(int id) override;
    void OnCommand(int id, int code, CWnd* control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;
    void OnOK() override {}  // Enter and Escape belong to the screens
    void OnCancel() override {}
    void OnClose() override;
    void OnDestroy() override;
    bool MayMove() override;
    quint32 FrameStyle() const override { return WndFrameless; }

 private:
    static bool IsSessionUp();
    void Show(const NextScreen& next);
    void OnScreenEnded(int number, int next);
    void RefuseLiveScreen(int from);
    void SaveSettings();
    bool AskToEnd();
    void End();

    ScreenMaker m_maker;
    std::function<bool()> m_isLinkUp;
    OwnedWindow<CChildDialog> m_screen;
    NoDataSign m_noData;
    bool m_ending = false;
    bool m_settingsUnsaved = false;  // and the operator knows
};
