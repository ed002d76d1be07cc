#include "base/DialogNC.h"

#include <QStyleOption>

#include "base/AppState.h"
#include "base/DialogFonts.h"
#include "platform/UiHost.h"

namespace {

constexpr int BoxSize = CDialogNC::BorderWidth + CDialogNC::CaptionHeight;  // for a finger; the sign in it is smaller
constexpr int SignInset = 9;

}  // namespace

CDialogNC::CDialogNC(const DialogTemplate& dialogTemplate, CWnd* parent)
    : CBaseDialog(dialogTemplate, parent), m_parts(IsInstrumentMode() ? 0u : quint32{FrameCloseBox}) {
    SetClientMargins(QMargins(BorderWidth, BorderWidth + CaptionHeight, BorderWidth, BorderWidth));
}

void CDialogNC::CenterWithSize(int width, int height, bool) {
    const CWnd* const parent = GetGivenParent();
    QRect rect(0, 0, width, height);
    if (parent && parent->IsWindow()) {
        const QRect around = parent->WindowRect();
        rect.moveTopLeft(around.topLeft() + QPoint((around.width() - width) / 2, (around.height() - height) / 2));
    } else {
        const QSize screen = UiHost::ScreenSize();
        rect.moveTopLeft(QPoint((screen.width() - width) / 2, (screen.height() - height - 1) / 2));
    }
    if (!IsTopLevel() && GetParentWindow()) rect.moveTopLeft(GetParentWindow()->ScreenToClient(rect.topLeft()));
    // Wide dialogs above a small window stay on the screen.
    if (IsTopLevel()) rect.moveTopLeft(QPoint(std::max(0, rect.x()), std::max(0, rect.y())));
    const bool movable = std::exchange(m_movable, true);
    MoveWindow(rect);
    m_movable = movable;
}

void CDialogNC::OpenAsReview(QSize size) {
    const QSize screen = UiHost::ScreenSize();
    const bool fills =
        IsInstrumentMode() || (screen.width() <= GetLayoutWidth() && screen.height() <= GetLayoutHeight());
    size = fills ? screen : size.boundedTo(screen);
    if (fills)
        SetClientMargins(QMargins(0, GetClientMargins().top(), 0, 0));
    else
        SetFrameParts(m_parts | FrameMaximizeBox | FrameSizing);
    m_movable = true;
    MoveWindow(QRect(QPoint(screen.width() - size.width(), screen.height() - size.height()) / 2, size));
    setMinimumSize(size);
    m_movable = !fills;
}

void CDialogNC::SetCaption(const QString& text, bool once) {
    if (once) {
        if (!std::exchange(m_captionPending, false) || IsReviewCopy()) return;
    }
    SetText(text);
}

void CDialogNC::SetFrameParts(quint32 parts) {
    m_parts = parts;
    update();
}

QRect CDialogNC::CloseBox() const {
    if (!(m_parts & FrameCloseBox)) return {};
    return QRect(width() - BoxSize, 0, BoxSize, BoxSize);
}

QRect CDialogNC::MaximizeBox() const {
    if (!(m_parts & FrameMaximizeBox)) return {};
    return QRect(width() - (m_parts & FrameCloseBox ? 2 : 1) * BoxSize, 0, BoxSize, BoxSize);
}

void CDialogNC::OnPaintFrame(QPainter& painter) {
    painter.fillRect(rect(), ToQColor(HouseColor::Caption));
    painter.setPen(ToQColor(HouseColor::Label));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));

    if (m_boxHeld) {
        QStyleOption face;
        face.rect = m_pressedBox.adjusted(1, 1, -1, -1);
        face.state = QStyle::State_Enabled | QStyle::State_Sunken;
        style()->drawPrimitive(QStyle::PE_PanelButtonCommand, &face, &painter, this);
    }
    int textRight = width() - BorderWidth;
    constexpr QMargins Inset(SignInset, SignInset, SignInset, SignInset);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ToQColor(HouseColor::Label), 2, Qt::SolidLine, Qt::RoundCap));
    if (const QRect box = CloseBox(); !box.isNull()) {
        const QRectF sign = box - Inset;
        painter.drawLine(sign.topLeft(), sign.bottomRight());
        painter.drawLine(sign.bottomLeft(), sign.topRight());
        textRight = box.left();
    }
    if (const QRect box = MaximizeBox(); !box.isNull()) {
        painter.drawRect(box - Inset);
        textRight = box.left();
    }
    const QRect line(BorderWidth + 4, BorderWidth, textRight - BorderWidth - 8, CaptionHeight);
    painter.setFont(CaptionFont());
    if (painter.fontMetrics().horizontalAdvance(GetText()) > line.width()) painter.setFont(DialogBoldFont());
    painter.drawText(line, Qt::AlignVCenter | Qt::AlignLeft,
                     painter.fontMetrics().elidedText(GetText(), Qt::ElideRight, line.width()));
}

Qt::Edges CDialogNC::EdgesAt(QPoint point) const {
    if (!(m_parts & FrameSizing) || !m_rectBefore.isNull()) return {};
    constexpr int Reach = BorderWidth + 2;
    Qt::Edges edges;
    if (point.x() < Reach) edges |= Qt::LeftEdge;
    if (point.x() >= width() - Reach) edges |= Qt::RightEdge;
    if (point.y() < Reach) edges |= Qt::TopEdge;
    if (point.y() >= height() - Reach) edges |= Qt::BottomEdge;
    return edges;
}

void CDialogNC::OnFrameButton(QPoint point, bool down) {
    if (!down) {
        const QRect box = m_pressedBox;
        OnCaptureLost();
        if (!box.contains(point)) return;
        return box == CloseBox() ? OnClose() : ToggleMaximized();
    }
    for (const QRect& box : {CloseBox(), MaximizeBox()})
        if (box.contains(point)) m_pressedBox = box;
    ShowBoxHeld(!m_pressedBox.isNull());
    if (m_boxHeld || !m_movable) return;
    m_draggedEdges = EdgesAt(point);
    m_dragging = m_draggedEdges || m_rectBefore.isNull();
    m_dragStart = mapToGlobal(point);
    m_rectAtStart = RectInParent();
}

void CDialogNC::ShowBoxHeld(bool held) {
    if (std::exchange(m_boxHeld, held) != held) update(m_pressedBox);
}

void CDialogNC::OnFrameMove(QPoint point) {
    ShowBoxHeld(m_pressedBox.contains(point));
    if (!m_dragging) return;
    const QPoint way = mapToGlobal(point) - m_dragStart;
    QRect rect = m_rectAtStart;
    const QSize least = minimumSize().expandedTo(QSize(120, 60));
    if (!m_draggedEdges) rect.translate(way);
    if (m_draggedEdges & Qt::LeftEdge) rect.setLeft(std::min(rect.left() + way.x(), rect.right() + 1 - least.width()));
    if (m_draggedEdges & Qt::RightEdge) rect.setWidth(std::max(rect.width() + way.x(), least.width()));
    if (m_draggedEdges & Qt::TopEdge) rect.setTop(std::min(rect.top() + way.y(), rect.bottom() + 1 - least.height()));
    if (m_draggedEdges & Qt::BottomEdge) rect.setHeight(std::max(rect.height() + way.y(), least.height()));
    // The caption stays within reach.
    if (IsTopLevel())
        rect.moveTop(std::clamp(rect.top(), 0, std::max(0, UiHost::ScreenSize().height() - CaptionHeight)));
    MoveWindow(rect);
}

void CDialogNC::OnCaptureLost() {
    ShowBoxHeld(false);
    m_pressedBox = {};
    m_dragging = false;
}

void CDialogNC::ToggleMaximized() {
    const QRect before = RectInParent();
    MoveWindow(m_rectBefore.isNull() ? QRect(QPoint(0, 0), UiHost::ScreenSize()) : m_rectBefore);
    m_rectBefore = m_rectBefore.isNull() ? before : QRect();
}
