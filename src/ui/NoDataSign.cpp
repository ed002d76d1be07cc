#include "ui/NoDataSign.h"

#include <QGuiApplication>

#include "base/LDBReader.h"
#include "platform/UiHost.h"
#include "ui/TouchStyle.h"

namespace {

// In the middle of the top edge: menus lie on its left, a title's cross and scroll bars on its right, buttons below.
constexpr QSize SignSize(260, 28);
constexpr int RaiseMs = 100;

}  // namespace

NoDataSign::NoDataSign()
    : QWidget(nullptr, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::BypassWindowManagerHint |
                           Qt::WindowDoesNotAcceptFocus | Qt::WindowTransparentForInput) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_OpaquePaintEvent);
    // Without a window manager, whatever opens later lies on top.
    if (QGuiApplication::platformName() != QLatin1String("offscreen")) {
        m_stayOnTop.callOnTimeout(this, [this] {
            raise();
            update();  // an idle program sends its requests to the X server only with a paint
        });
    }
}

void NoDataSign::Show(bool show) {
    if (show) {
        const QRect screen = UiHost::ScreenRect();
        setGeometry(QRect(screen.topLeft() + QPoint((screen.width() - SignSize.width()) / 2, 0), SignSize));
        m_stayOnTop.start(RaiseMs);
    } else {
        m_stayOnTop.stop();
    }
    setVisible(show);
}

void NoDataSign::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), ToQColor(TouchStyle::Yellow));
    painter.setPen(Qt::black);
    painter.setFont(TouchStyle::Font(12));
    painter.drawText(rect(), Qt::AlignCenter, LangText(Text::NoData));
}
