// How marks and the marker look on every strip, whichever way it runs. For the collection and the pulse-echo window.
#pragma once

#include "platform/Surface.h"

inline constexpr Pen MarkerPen{Rgb(255, 0, 255)};

// A mark on one strip, in pixels. The box may reach beyond what is shown of the strip.
struct PlacedMark {
    QRect box, strip;
    int number = -1;

    bool IsVisible() const { return box.intersects(strip); }
    QRect GetLabel() const;  // at the visible top left corner, inside the strip
};

// Dashed, and open where the strip ends first.
void DrawMarkBox(Surface& to, const PlacedMark& mark);
void DrawMarkLabel(Surface& to, const PlacedMark& mark);
