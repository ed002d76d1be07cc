// What the operator can see and reach; for dialogs, message boxes and the keys.
#pragma once

#include <QScreen>
#include <QWidget>
#include <algorithm>

// Where a modal window may lie: the top left corner nearest to that of `place` from which all of it is seen; of one
// that is too large, that corner. Its owner may hang over the edge of the screen, and without a window manager nobody
// else would bring its buttons back within reach.
inline QPoint CornerOnScreen(const QWidget& window, const QRect& place) {
    const QRect screen = window.screen()->virtualGeometry();
    return {std::max(screen.left(), std::min(place.left(), screen.right() + 1 - place.width())),
            std::max(screen.top(), std::min(place.top(), screen.bottom() + 1 - place.height()))};
}

// Not scrolled out of the windows around it.
inline bool IsInSight(const QWidget& control) {
    QRect seen = control.rect();
    for (const QWidget* inner = &control; !inner->isWindow(); inner = inner->parentWidget())
        seen = seen.translated(inner->pos()) & inner->parentWidget()->rect();
    return !seen.isEmpty();
}
