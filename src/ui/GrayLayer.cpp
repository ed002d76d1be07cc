#include "ui/GrayLayer.h"

#include <QApplication>
#include <algorithm>

CDLG_GrayDlg::CDLG_GrayDlg(CWnd& window) {
    const QRect whole = window.ClientRect().marginsAdded(window.GetClientMargins());
    if (Create({}, WndVisible | WndNoActivate, whole, &window)) BringToTop();
}

bool CDLG_GrayDlg::Covers(const CWnd& window) {
    return std::ranges::any_of(window.GetChildren(),
                               [](const CWnd* child) { return dynamic_cast<const CDLG_GrayDlg*>(child) != nullptr; });
}

void CDLG_GrayDlg::OnPaint(QPainter& painter) {
    painter.fillRect(ClientRect(), QColor(128, 128, 128, 128));
}

GrayLayers::GrayLayers(const CWnd* clear) {
    for (QWidget* widget : QApplication::topLevelWidgets()) {
        auto* const window = dynamic_cast<CWnd*>(widget);
        if (!window || window == clear || !window->IsWindow() || !window->isVisible()) continue;
        if (!CDLG_GrayDlg::Covers(*window)) m_layers.push_back(std::make_unique<CDLG_GrayDlg>(*window));
    }
}
