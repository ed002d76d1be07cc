// The scans of the busiest inspection: three on each side, with 246 beams of 400 samples in all.
#pragma once

#include "../tests/bscan/TileScreen.h"
#include "screens/ScanChoice.h"

// Writes their files; `choose` gets the path and the side of each.
inline void WriteSixScans(const std::function<void(const QString& path, WeldSide side)>& choose) {
    for (const WeldSide side : BothSides) {
        for (const float skip : {0.5f, 1.f, 1.5f}) {
            const QString path = QString("C:\\Weld %1 %2.msb").arg(side).arg(skip);
            const SampleSector sector{.skip = skip, .step = skip == 1 ? 0.5f : 1};
            if (!WriteSampleScan(path,
                                 *MakeSampleScan({.kind = KindSector, .side = side, .mode = ScanMode::BScan}, sector)))
                qFatal("The sample scan can't be written");
            choose(path, side);
        }
    }
}
