// The levels of a recorded scan: one byte for each cell of scan position, place across the weld, and depth. The
// post-processing dialogs own one, the map and end views show it. Lengths in the unit of the set-up.
#pragma once

#include <cstdint>
#include <vector>

struct CScanVolume {
    static constexpr uint8_t NoData = 253;  // below: levels, 0 is the strongest echo

    std::vector<uint8_t> cells;  // in the order of the three counts
    int positionCount = 0;
    int indexCellCount = 0;
    int depthCellCount = 0;
    float scanStep = 0;  // of one position
    float indexCellSize = 0;
    float depthCellSize = 0;
    float scanLength = 0;
    float indexExtent = 0;
    float depthExtent = 0;
    float scrollOffset = 0;  // at the left edge of what is shown
    float indexStart = 0;    // of cell 0
    float depthStart = 0;

    uint8_t& At(int position, int index, int depth) {
        return cells[(size_t(position) * size_t(indexCellCount) + size_t(index)) * size_t(depthCellCount) +
                     size_t(depth)];
    }
};
