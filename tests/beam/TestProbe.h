// An ordinary probe for the solver's tests: 64 elements on a plastic wedge, the defaults of a new set-up.
#pragma once

#include <cmath>

#include "beam/BeamSolver.h"
#include "beam/PlaneGeometry.h"

inline WedgeProbe MakeProbe(bool flipped = false, int count = 64, double angle = 30.9) {
    WedgeProbe probe;
    probe.elementCount = count;
    probe.wedgeVelocity = 2350;
    probe.wedgeLength = 79.5;
    probe.flipped = flipped;
    const double slope = ToRadians(angle);
    for (int i = 0; i < count; ++i) {
        const double a = 4.85 + 0.8 * (flipped ? count - 1 - i : i);
        probe.elements[static_cast<size_t>(i)] = {79.5 - a * std::cos(slope), 5.3 + a * std::sin(slope)};
    }
    return probe;
}
