#include "ui/CtlT_Base.h"

#include "platform/UiHost.h"

namespace {
constexpr int HeldTimer = 0x7001;
}

void CCtlT_Base::Redraw() {
    m_stale = true;
    Invalidate();
}

void CCtlT_Base::OnPaint(QPainter& painter) {
    const QSize size = ClientRect().size();
    if (size.isEmpty()) return;
    if (m_stale || m_picture.size() != size) {
        if (m_picture.size() != size) m_picture = QPixmap(size);
        m_picture.fill(Qt::transparent);
        QPainter picture(&m_picture);
        Draw(picture);
        m_stale = false;
    }
    painter.drawPixmap(0, 0, m_picture);
}

void CCtlT_Base::BeginHeld(int delay, int interval) {
    m_held = true;
    m_heldVisibly = isVisible();
    m_heldCalls = 0;
    m_heldInterval = interval;
    m_heldWindow = UiHost::ActiveWindow();
    SetTimer(HeldTimer, delay);
    OnHeld(0);
}

void CCtlT_Base::EndHeld() {
    if (!m_held) return;
    m_held = false;
    KillTimer(HeldTimer);
    OnHeldEnd();
}

void CCtlT_Base::OnTimer(int id) {
    if (id != HeldTimer || !m_held) return;
    // A hidden parent, a modal window and another active window are not told to the control itself.
    if (!IsInputAllowed() || (m_heldVisibly && !isVisible()) || m_heldWindow != UiHost::ActiveWindow())
        return EndHeld();
    if (m_heldCalls++ == 0) SetTimer(HeldTimer, m_heldInterval);
    OnHeld(m_heldCalls);
}

void CCtlT_Base::OnEnable(bool enabled) {
    Redraw();
    if (!enabled) EndHeld();
}

void CCtlT_Base::OnShow(bool shown) {
    if (!shown) EndHeld();
}

void CCtlT_Base::OnDestroy() {
    m_held = false;
    KillTimer(HeldTimer);
}
