// Where a modal window may lie; for dialogs and message boxes. Its owner may hang over the edge of the screen, and
// without a window manager nobody else would bring its buttons back within reach.
#pragma once

#include <QScreen>
#include <QWidget>
#include <algorithm>

// The top left corner nearest to that of `place` from which all of it is seen; of one that is too large, that corner.
inline QPoint CornerOnScreen(const QWidget& window, const QRect& place) {
    const QRect screen = window.screen()->virtualGeometry();
    return {std::max(screen.left(), std::min(place.left(), screen.right() + 1 - place.width())),
            std::max(screen.top(), std::min(place.top(), screen.bottom() + 1 - place.height()))};
}
