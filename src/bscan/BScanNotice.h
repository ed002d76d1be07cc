// What a B-scan view tells its parent by WMU_BSCAN_NOTIFY, all sent: the kind in the first parameter, and in the second
// what the kind names.
#pragma once

#include "base/Messages.h"

struct SectionPosition {
    float distance = 0;  // from the probe's front towards the weld, along the surface
    float depth = 0;
};

enum BScanNotice {
    BScanLineReleased = 1,   // the right button let the line go, or ended the line cursor
    BScanZoomCancelled = 2,  // the right button ended the zoom box
    BScanZoomChosen = 3,     // BScanValue: the factor, before the view zooms
    BScanCursorMoved = 4,    // BScanPosition, in the set-up's unit; none: the line cursor has ended. C-scans only
    BScanMarkersEnded = 5,   // the pair, 0 or 1, that the right button ended
    BScanMarkerMoved = 6     // BScanValue: that of the active marker, in the set-up's unit
};

using BScanValue = SentSecond<WMU_BSCAN_NOTIFY, const float>;  // *BScanValue::From(second)
using BScanPosition = SentSecond<WMU_BSCAN_NOTIFY, const SectionPosition>;
