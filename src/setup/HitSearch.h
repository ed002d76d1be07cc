// The search for the echoes of one beam on their way into a map. It holds all that it needs, so it can be made for any
// beam without steering the set-up there.
#pragma once

#include "setup/BaseMeasure.h"

struct HitSearch {
    GateRecord gate;
    bool rf = false;
    float range = 0;  // sound path of the last sample
    SoundProjection projection;

    // Two hits for each run of samples at or above the gate's level; answers their number. Bounds above 0 narrow the
    // gate to [windowStart, windowEnd).
    int Find(std::span<const int16_t> samples, std::span<HIT_RECORD> hits, int windowStart, int windowEnd) const;
};
