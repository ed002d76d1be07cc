// The pictures of a TOFD strip, one pixel for each column. Each row shows the strongest of some samples, with its sign,
// as a level: 0 is the strongest positive, 253 the strongest negative one. The processor calls these.
#pragma once

#include <functional>

#include "platform/ByteImage.h"
#include "tofd/TofdAxes.h"

enum TofdLevel : uint8_t { ZeroLevel = 127, LastLevel = 253, BlueLevel = 254, AbsentLevel = 255 };

struct RowSamples {
    int first, last;  // both included
};

std::vector<RowSamples> ListTimeRows(int samples, int rows);
std::vector<RowSamples> ListDepthRows(const TofdAxes& axes, int samples, int rows);

// `getColumn` answers nothing for an absent one. The contrast is a TofdContrast.
void BuildImage(ByteImage& image, int columns, const std::function<std::vector<uint16_t>(int)>& getColumn,
                std::span<const RowSamples> rows, int contrast);

// Synthetic aperture focusing of a depth image: each pixel becomes the mean along the arc that a point there would
// leave, and the strongest mean gets the strongest level.
ByteImage Focus(ByteImage depthImage, const TofdAxes& axes);

// The same depths in another number of rows; no echo is lost.
void FitDepthImage(ByteImage& to, const ByteImage& from, int rows);
