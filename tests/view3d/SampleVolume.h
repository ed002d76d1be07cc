// Made-up volumes for the tests and the benchmark of the 3D view.
#pragma once

#include <random>

#include "../panels/SampleWeld.h"
#include "view3d/View3D.h"

// Cells of one length unit; that share of them has an echo of any level.
inline CScanVolume MakeSampleVolume(int positions, int across, int down, double share = 0) {
    CScanVolume volume =
        MakeScanVolume({positions, across, down, 1, 1, 1, float(positions), float(across), float(down)});
    std::mt19937 random(7);
    for (uint8_t& level : volume.cells)
        if (random() % 1000 < share * 1000) level = uint8_t(random() % NoData);
    return volume;
}

// All of the volume. Level 0 is red, the weakest one blue.
inline View3DTask MakeSampleTask(ScanSetup& setup, const CScanVolume& volume) {
    View3DTask task{.setup = setup, .volume = volume, .last = volume.positionCount};
    for (int level = 0; level < 256; ++level) task.colors[size_t(level)] = qRgb(255 - level, 0, level);
    return task;
}
