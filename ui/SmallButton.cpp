#include "ui/SmallButton.h"

#include "app/base/Messages.h"
#include "platform/Keys.h"
#include "ui/Icons.h"

void CSmallButton::SetIcon(int number, int width, int height) {
    SetIcon(number > 0 ? LoadIcon(number, {width, height}) : QPixmap(), width, height);
}

void CSmallButton::SetIcon(const QPixmap& icon, int width, int height) {
    m_caption.icon = icon;
    m_caption.iconSize = {width, height};
    Redraw();
}

void CSmallButton::SetFontSize(double points) {
    m_caption.points = points;
    Redraw();
}

void CSmallButton::SetLatched(bool latched) {
    if (latched == m_latched) return;
    m_latched = latched;
    Redraw();
}

void CSmallButton::SetRepeatInterval(int milliseconds, int delay) {
    EndHeld();
    m_repeatInterval = std::max(milliseconds, 0);
    m_repeatDelay = delay > 0 ? delay : m_repeatInterval;
}

void CSmallButton::Draw(QPainter& painter) {
    const QRect rect = ClientRect();
    const TouchFace face = !IsEnabledSelf()         ? TouchFace::Disabled
                           : m_pressed || m_latched ? TouchFace::Pressed
                                                    : TouchFace::Normal;
    TouchStyle::DrawFace(painter, rect, face);
    m_caption.text = GetText();
    TouchStyle::DrawCaption(painter, rect, m_caption, face);
    // Only who moves with the keyboard needs to see where he is.
    if (HasFocusSelf() && window()->testAttribute(Qt::WA_KeyboardFocusChange)) TouchStyle::DrawFocus(painter, rect);
}

void CSmallButton::OnAttach() {
    // A touch leaves the focus where it is: keys of the on-screen keyboard type into the field that has it.
    setFocusPolicy(Qt::TabFocus);
}

void CSmallButton::SetPressed(bool pressed) {
    if (pressed == m_pressed) return;
    m_pressed = pressed;
    Redraw();
}

void CSmallButton::OnLButtonDown(QPoint) {
    if (!IsEnabledSelf()) return;
    m_down = true;
    SetPressed(true);
    if (m_repeatInterval > 0) BeginHeld(m_repeatDelay, m_repeatInterval);
}

void CSmallButton::OnMouseMove(QPoint point, Qt::MouseButtons) {
    if (!m_down) return;
    const bool inside = ClientRect().contains(point);
    if (m_repeatInterval > 0) {
        if (inside) return;
        m_down = false;
        SetPressed(false);
        return EndHeld();
    }
    SetPressed(inside);
}

void CSmallButton::OnLButtonUp(QPoint point) {
    if (!m_down) return;
    m_down = false;
    SetPressed(false);
    if (m_repeatInterval > 0) return EndHeld();
    if (IsEnabledSelf() && ClientRect().contains(point)) NotifyParent(CmdClicked);
}

void CSmallButton::OnCaptureLost() {
    m_down = false;
    SetPressed(false);
    CCtlT_Base::OnCaptureLost();
}

void CSmallButton::OnEnable(bool enabled) {
    if (!enabled) m_down = m_pressed = false;
    CCtlT_Base::OnEnable(enabled);
}

void CSmallButton::OnShow(bool shown) {
    if (!shown) m_down = m_pressed = false;
    Redraw();
    CCtlT_Base::OnShow(shown);
}

bool CSmallButton::OnKeyDown(int key) {
    if ((key != KeySpace && key != KeyReturn) || !IsEnabledSelf()) return false;
    NotifyParent(CmdClicked);
    return true;
}

void CSmallButton::OnHeld(int) {
    NotifyParent(CmdClicked);
}

void CSmallButton::OnHeldEnd() {
    m_down = false;
    SetPressed(false);
    if (CWnd* parent = GetParentWindow()) parent->Send(WMU_PARAM_COMMIT);
}
