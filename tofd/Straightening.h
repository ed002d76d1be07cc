// How far each A-scan has wandered: a window of samples is followed from a reference column outwards, by correlation
// with the neighbour. The processor calls this.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "cscan/TofdViewState.h"

// How many samples later b has what a has in the window. None: nothing near it looks alike.
std::optional<int> FindShift(std::span<const uint16_t> a, std::span<const uint16_t> b, int start, int count);

struct Straightening {
    TofdRegion region;        // as far as neighbours matched; off: none did
    std::vector<int> shifts;  // of all columns; positive: moved to earlier samples
};

// `getColumn` answers nothing for an absent one, which ends the way in that direction.
Straightening Straighten(const TofdRegion& region, int columns,
                         const std::function<std::span<const uint16_t>(int)>& getColumn);
