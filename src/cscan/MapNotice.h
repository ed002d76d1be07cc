// What a map view tells its parent by WMU_CSCAN_POINT, all sent: the kind in the first parameter, and in the second
// what the kind names. Lengths in the unit of the set-up.
#pragma once

#include "base/Messages.h"

// Along the scan, in the order in which the ends were chosen.
struct SegmentSelection {
    float start = 0, end = 0;
};

enum MapNotice {
    MapCursorRemoved = 1,     // by the right button
    MapCursorPosition = 2,    // MapPosition: the position under the cursor
    MapCursorLength = 3,      // MapLength: follows it
    MapPointMoved = 4,        // MapLength: the value of the active point
    MapMeasurementEnded = 5,  // the Measurement whose points are gone
    MapProfileChanged = 6,
    MapProfileCancelled = 7,  // by the right button
    MapSegmentChosen = 8,     // MapSegment
    MapPageChanged = 9        // small screens: 1 top view, 0 side view
};

using MapPosition = SentSecond<WMU_CSCAN_POINT, const int>;  // *MapPosition::From(second)
using MapLength = SentSecond<WMU_CSCAN_POINT, const float>;
using MapSegment = SentSecond<WMU_CSCAN_POINT, const SegmentSelection>;
