// Screen 2: where an inspection with a connected instrument begins. One page of large buttons; each stands in the table
// of the .cpp file.
#pragma once

#include <vector>

#include "ui/ChildDialog.h"
#include "ui/LargeButton.h"

class CDLG_LargeMenu : public CChildDialog {
 public:
    explicit CDLG_LargeMenu(CWnd* parent);

    bool CanClose() override;
    void LoadTexts() override;
    void LayOut() override;

    void ChooseScanFiles();
    void OpenSavedSet();
    void SetUpEncoders();
    void SetUpTrigger();
    void LeaveInstrument();

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;

 private:
    void ReceiveDataAndKeys();
    bool RequireLink();  // false: the operator was told, and the menu has ended
    void RunDialog(void (*run)(CWnd* parent));
    void HandOver(ScreenNumber next);  // on the way to the live screens

    std::vector<OwnedWindow<CLargeButton>> m_buttons;
};
