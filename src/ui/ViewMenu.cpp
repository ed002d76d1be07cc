#include "ui/ViewMenu.h"

#include "base/LDBReader.h"
#include "base/Messages.h"
#include "ui/TouchStyle.h"

void CCTL_ViewMenu::SetAScanShown(bool shown) {
    m_aScanShown = shown;
    Redraw();
}

void CCTL_ViewMenu::Draw(QPainter& painter) {
    constexpr int ArrowWidth = 20;
    const QRect rect = ClientRect();
    const TouchFace face = IsEnabledSelf() ? TouchFace::Normal : TouchFace::Disabled;
    TouchStyle::DrawFace(painter, rect, face);
    TouchStyle::DrawCaption(painter, rect.adjusted(ArrowWidth, 0, -ArrowWidth, 0),
                            {m_aScanShown ? LangText(Text::View) : LangText(Text::AScan), {}, {}}, face);
    const QRect arrow(rect.right() - ArrowWidth, 0, ArrowWidth, rect.height());
    TouchStyle::DrawArrow(painter, arrow, ArrowDirection::Down, face);
}

void CCTL_ViewMenu::OnLButtonDown(QPoint) {
    if (!IsEnabledSelf()) return;
    SetAScanShown(!m_aScanShown);
    if (CWnd* parent = GetParentWindow()) parent->Send(WMU_VIEWMENU_TOGGLED, Handle().ToParam(), m_aScanShown ? 1 : 0);
}
