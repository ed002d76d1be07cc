#include "ui/GrayLayer.h"

#include "platform/UiHost.h"

CDLG_GrayDlg::CDLG_GrayDlg(CWnd* parent) {
    CWnd* below = parent ? parent : UiHost::ActiveWindow();
    if (!below || !below->IsWindow()) return;
    CWnd& top = *below->GetTopWindow();
    Create({}, WndVisible | WndNoActivate, top.ClientRect().marginsAdded(top.GetClientMargins()), &top);
    BringToTop();
}

void CDLG_GrayDlg::OnPaint(QPainter& painter) {
    painter.fillRect(ClientRect(), QColor(128, 128, 128, 128));
}
