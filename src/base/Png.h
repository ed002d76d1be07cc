// A picture as a PNG file, for the Word document and for saved views.
#pragma once

#include <QImage>

// Qt's writer stores the differences between neighbouring pixels. Scan pictures repeat the colours of a palette, which
// pack better as they are: a quarter smaller, in less time. Empty without a picture, or without memory.
QByteArray MakePng(const QImage& picture);
