// The program's pictures by number, drawn sharply at the size that is asked for and kept for the next time. A number
// without a picture gives an empty pixmap, which draws nothing.
#pragma once

#include <QCursor>
#include <QPixmap>

// An empty size means the picture's own. Another size keeps the proportions; the picture then lies in the middle.
QPixmap LoadIcon(int number, QSize size = {});
QPixmap LoadPicture(int number, QSize size = {});  // drawings and lamps, numbers of their own
QCursor LoadPointer(int number);                   // pointer shapes; the ordinary arrow when missing
