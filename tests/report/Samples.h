// Small pieces that the tests of this room fill their reports with.
#pragma once

#include <QImage>

inline QImage SmallPicture() {
    QImage picture(4, 3, QImage::Format_RGB32);
    picture.fill(Qt::red);
    return picture;
}
