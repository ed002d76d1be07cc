// A named panel with Back and Next, shown in place of a screen that the program doesn't have yet.
#pragma once

#include "base/ChildDialog.h"
#include "ui/SmallButton.h"

class CPlainScreen : public CChildDialog {
 public:
    CPlainScreen(CWnd* parent, int number, bool hasBack, bool hasNext);

    void LoadTexts() override;
    void LayOut() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    int m_number;
    bool m_hasBack;
    bool m_hasNext;
    CSmallButton m_back;
    CSmallButton m_next;
};
