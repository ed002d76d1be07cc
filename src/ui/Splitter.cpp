#include "ui/Splitter.h"

#include "ui/TouchStyle.h"

namespace {
constexpr int SmallestPane = 100;
constexpr int FingerRoom = 8;  // takes hold also this far over the right pane: 5 pixels are too few for a glove
}  // namespace

void CSplitter::OnAttach() {
    setCursor(Qt::SplitHCursor);
}

void CSplitter::SetPanes(CWnd& left, CWnd& right) {
    m_left = &left;
    m_right = &right;
    Place();
}

void CSplitter::Place() {
    const QRect left = m_left->RectInParent(), right = m_right->RectInParent();
    const int top = std::max(left.top(), right.top());
    const int bottom = std::min(left.bottom(), right.bottom());
    MoveWindow(left.right() + 1, top, right.left() - left.right() - 1 + FingerRoom, bottom - top + 1);
    BringToTop();
}

void CSplitter::Draw(QPainter& painter) {
    const QRect bar = ClientRect().adjusted(0, 0, -FingerRoom, 0);
    painter.fillRect(bar, ToQColor(TouchStyle::ControlBackground));
    painter.setPen(Qt::white);
    painter.drawLine(bar.topLeft(), bar.bottomLeft());
    painter.setPen(ToQColor(TouchStyle::Border));
    painter.drawLine(bar.topRight(), bar.bottomRight());
    painter.setPen(ToQColor(TouchStyle::Navy));
    for (int y = -12; y <= 12; y += 4)
        painter.drawLine(bar.left() + 1, bar.center().y() + y, bar.right() - 1, bar.center().y() + y);
}

void CSplitter::OnLButtonDown(QPoint point) {
    if (m_left) m_grip = point.x();
}

void CSplitter::OnMouseMove(QPoint point, Qt::MouseButtons) {
    if (!m_grip) return;
    const QRect left = m_left->RectInParent(), right = m_right->RectInParent();
    const int narrowest = SmallestPane - left.width();
    const int widest = right.width() - SmallestPane;
    if (narrowest > widest) return;  // no room for both
    const int shift = std::clamp(point.x() - *m_grip, narrowest, widest);
    if (shift == 0) return;
    m_left->MoveWindow(left.adjusted(0, 0, shift, 0));
    m_right->MoveWindow(right.adjusted(shift, 0, 0, 0));
    Place();
}
