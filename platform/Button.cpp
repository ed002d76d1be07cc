#include "platform/Button.h"

#include <QStyleOptionButton>

#include "platform/Keys.h"

void CButton::SetKind(ButtonKind kind) {
    m_kind = kind;
    Invalidate();
}

void CButton::SetCheck(bool checked) {
    if (m_checked == checked) return;
    m_checked = checked;
    OnStateChanged();
}

void CButton::Click() {
    if (!IsEnabledSelf()) return;
    if (m_autoToggle && m_kind == ButtonKind::CheckBox) SetCheck(!m_checked);
    if (m_autoToggle && m_kind == ButtonKind::RadioButton) {
        if (CWnd* parent = GetParentWindow()) {
            for (CWnd* child : parent->GetChildren()) {
                auto* other = dynamic_cast<CButton*>(child);
                if (other != nullptr && other != this && other->m_kind == m_kind &&
                    other->m_radioGroup == m_radioGroup) {
                    other->SetCheck(false);
                }
            }
        }
        SetCheck(true);
    }
    NotifyParent(CmdClicked);  // last: the parent may destroy this button
}

void CButton::SetPressed(bool pressed) {
    if (m_pressed == pressed) return;
    m_pressed = pressed;
    OnStateChanged();
}

void CButton::OnLButtonDown(QPoint) {
    TakeFocus();
    CapturePointer();
    m_tracking = true;
    SetPressed(true);
}

void CButton::OnMouseMove(QPoint p, Qt::MouseButtons) {
    if (m_tracking) SetPressed(ClientRect().contains(p));
}

void CButton::OnLButtonUp(QPoint p) {
    if (!m_tracking) return;
    const bool inside = ClientRect().contains(p);
    m_tracking = false;
    ReleasePointer();
    SetPressed(false);
    if (inside) Click();
}

void CButton::OnCaptureLost() {
    m_tracking = false;
    SetPressed(false);
}

void CButton::OnFocus(bool got) {
    if (!got && !m_tracking) SetPressed(false);
    OnStateChanged();
    NotifyParent(got ? CmdFocusGot : CmdFocusLost);
}

bool CButton::OnKeyDown(int key) {
    if (key == KeySpace) {
        SetPressed(true);
        return true;
    }
    if (key == KeyReturn && m_kind == ButtonKind::Push) {
        Click();
        return true;
    }
    return false;
}

bool CButton::OnKeyUp(int key) {
    if (key != KeySpace || !m_pressed || m_tracking) return false;
    SetPressed(false);
    Click();
    return true;
}

void CButton::OnPaint(QPainter& painter) {
    if (m_kind == ButtonKind::Push) {
        PaintPush(painter);
    } else {
        PaintMark(painter);
    }
}

void CButton::PaintPush(QPainter& painter) {
    QStyleOptionButton option;
    option.initFrom(this);
    option.rect = ClientRect();
    option.text = GetText();
    option.state.setFlag(QStyle::State_Enabled, IsEnabledSelf());
    option.state.setFlag(QStyle::State_Sunken, m_pressed);
    option.state.setFlag(QStyle::State_Raised, !m_pressed);
    if (!IsEnabledSelf()) option.palette.setCurrentColorGroup(QPalette::Disabled);
    style()->drawControl(QStyle::CE_PushButton, &option, &painter, this);
}

// Check boxes and radio buttons: the mark at the left, the text beside it, both in the middle of the height.
void CButton::PaintMark(QPainter& painter) {
    const ControlColors colors = OnCtlColor(*this);
    const QRect client = ClientRect();
    if (colors.background) painter.fillRect(client, ToQColor(*colors.background));

    constexpr int kMark = 13, kGap = 4;
    const QRect mark(0, (client.height() - kMark) / 2, kMark, kMark);
    const QColor line = IsEnabledSelf() ? QColor(70, 70, 70) : QColor(160, 160, 160);
    painter.setPen(line);
    painter.setBrush(m_pressed ? QColor(205, 220, 235) : QColor(Qt::white));
    painter.setRenderHint(QPainter::Antialiasing, m_kind == ButtonKind::RadioButton);
    if (m_kind == ButtonKind::RadioButton) {
        painter.drawEllipse(QRectF(mark).adjusted(0.5, 0.5, -0.5, -0.5));
        if (m_checked) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(line);
            painter.drawEllipse(QRectF(mark).adjusted(3.5, 3.5, -3.5, -3.5));
        }
    } else {
        painter.drawRect(mark.adjusted(0, 0, -1, -1));
        if (m_checked) {
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(QPen(line, 2));
            const QPointF tick[] = {mark.topLeft() + QPointF(3, 6.5), mark.topLeft() + QPointF(5.5, 9),
                                    mark.topLeft() + QPointF(10, 3.5)};
            painter.drawPolyline(tick, 3);
        }
    }

    const QRect textRect = client.adjusted(kMark + kGap, 0, 0, 0);
    const QColor text = ToQColor(colors.text);
    painter.setPen(IsEnabledSelf() ? text : QColor(130, 130, 130));
    painter.drawText(textRect, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextWordWrap, GetText());
    if (HasFocusSelf()) {
        const QRect used =
            painter.boundingRect(textRect, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextWordWrap, GetText());
        painter.setPen(QPen(text, 1, Qt::DotLine));
        painter.setBrush(Qt::NoBrush);
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.drawRect(used.adjusted(-2, 0, 1, -1) & client.adjusted(0, 0, -1, -1));
    }
}
