// The bar between two panes of a screen: dragging it makes one wider and the other narrower. The screen owns all three
// and leaves a gap of 5 pixels between the panes.
#pragma once

#include "ui/CtlT_Base.h"

class CSplitter : public CCtlT_Base {
 public:
    // Places the splitter between them, over their common height.
    void SetPanes(CWnd& left, CWnd& right);

 protected:
    void Draw(QPainter& painter) override;
    void OnAttach() override;
    void OnLButtonDown(QPoint point) override;
    void OnLButtonUp(QPoint) override { m_grip.reset(); }
    void OnMouseMove(QPoint point, Qt::MouseButtons buttons) override;
    void OnCaptureLost() override { m_grip.reset(); }

 private:
    void Place();

    CWnd* m_left = nullptr;
    CWnd* m_right = nullptr;
    std::optional<int> m_grip;  // from the left edge of the gap to the finger
};
