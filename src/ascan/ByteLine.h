// Straight lines into byte pictures. All A-scan pictures are drawn with it; its pixels are part of how traces look.
#pragma once

#include <QPoint>
#include <QRect>

#include "platform/ByteImage.h"

// Both ends are part of the line; nothing is drawn outside `clip`, which lies inside the picture. Coordinates may lie
// far outside.
void DrawByteLine(ByteImage& picture, const QRect& clip, QPoint p1, QPoint p2, uint8_t entry);

// The pixels of a column or row between two ends, in any order.
void DrawByteColumn(ByteImage& picture, const QRect& clip, int x, int y1, int y2, uint8_t entry);
void DrawByteRow(ByteImage& picture, const QRect& clip, int y, int x1, int x2, uint8_t entry);
