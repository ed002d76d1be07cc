// A short list of choices as large buttons. It tells its owner which one was touched and stays until the owner ends it.
#pragma once

#include <vector>

#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"

class CDLG_DynamicSelection : public CDialogNC {
 public:
    struct Choice {
        QString text;
        int id;  // sent with WMU_DYNSEL_CHOICE
    };

    explicit CDLG_DynamicSelection(CWnd* parent = nullptr);
    // `rect` is on the screen. Nothing happens without choices or a parent that is a window.
    void Setup(std::vector<Choice> choices, const QRect& rect, CWnd* parent, double points);
    void SetTitle(const QString& title) { m_title = title; }

 protected:
    bool OnInitDialog() override;
    void OnSize(int width, int height) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    QString m_title;
    std::vector<Choice> m_choices;
    QRect m_rect;
    WindowHandle m_listener;
    double m_points = 12;
    std::vector<OwnedWindow<CSmallButton>> m_buttons;
};
