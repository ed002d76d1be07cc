// What the strip collection and the pulse-echo window tell their parents. All of it is sent: addresses hold only until
// the handler returns.
#pragma once

#include <optional>

#include "base/Messages.h"

class CBaseCScan;
class CWnd;
class ScanSetup;

// --- The collection
// WMU_CSCAN_POINT: the first parameter says what happened.
enum StripPointKind {
    StripMarkerCleared = 1,  // by the right button: MARK is off
    StripMarkerMoved = 3     // with its row
};
using StripMarkerRow = SentSecond<WMU_CSCAN_POINT, const int32_t>;

struct StripSelection {
    CWnd* view = nullptr;  // the one that StripViews::GetView gave
    bool isTofd = false, isConventional = false;
    std::optional<int> channel;  // the slot of such a strip
};
using StripSelected = Sent<WMU_STRIP_SELECTED, const StripSelection>;

// WMU_STRIP_ASCAN: the line of the selected TOFD or pulse-echo strip, its gain change applied. Empty: there is none,
// and the second parameter says whether a place is chosen at all.
using StripAScan = Sent<WMU_STRIP_ASCAN, const std::span<const int16_t>>;

// A double tap on a strip of an opened result: WMU_STRIP_POSITION (TOFD) and WMU_STRIP_INDEX (pulse-echo) with the
// slot, and this one for a set-up.
using StripCommand = Sent<WMU_STRIP_COMMAND, const CBaseCScan>;

using StripChecked = Sent<WMU_STRIP_CHECKED, const ScanSetup>;  // the second parameter: 1 in the overlaps, 0 not

// --- The pulse-echo window; WMU_PE_CURSOR_V carries nothing.
struct PulseEchoCursor {
    float position;                    // mm, the channel's offset included
    std::span<const int16_t> samples;  // with the gain change; empty: none there
};
using PulseEchoCursorMoved = Sent<WMU_PE_CURSOR_H, const PulseEchoCursor>;
