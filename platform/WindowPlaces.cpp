#include "platform/WindowPlaces.h"

#include <QEvent>
#include <QVariant>
#include <QWidget>
#include <QWindow>

namespace {

// A property of the system's window, from being shown until it is in sight.
constexpr const char* WantedPlace = "wantedPlace";

bool IsAppearing(const QWindow* window) {
    return window && window->property(WantedPlace).isValid();
}

void NoteShown(QWindow& window) {
    if (window.flags().testFlag(Qt::FramelessWindowHint)) window.setProperty(WantedPlace, window.position());
}

void NoteMoved(const QWidget& widget) {
    QWindow* const window = widget.windowHandle();
    if (IsAppearing(window)) window->setProperty(WantedPlace, widget.geometry().topLeft());
}

void ConfirmPlace(QWindow& window) {
    if (!IsAppearing(&window) || !window.isExposed()) return;
    const QPoint wanted = window.property(WantedPlace).toPoint();
    window.setProperty(WantedPlace, {});
    if (window.windowState() == Qt::WindowNoState && window.position() != wanted) window.setPosition(wanted);
}

}  // namespace

WindowPlaces::WindowPlaces(QObject* application) : QObject(application) {
    application->installEventFilter(this);
}

bool WindowPlaces::eventFilter(QObject* receiver, QEvent* event) {
    if (receiver->isWindowType()) {
        auto& window = *static_cast<QWindow*>(receiver);
        if (event->type() == QEvent::Show) NoteShown(window);
        if (event->type() == QEvent::Expose) ConfirmPlace(window);
    } else if (receiver->isWidgetType() && event->type() == QEvent::Move && !event->spontaneous()) {
        NoteMoved(*static_cast<QWidget*>(receiver));
    }
    return false;
}
