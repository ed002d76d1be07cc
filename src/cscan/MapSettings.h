// What the operator has set on the map of a single scan. Map view, end view and technique files share these records.
// Lengths in the unit of the set-up.
#pragma once

#include <array>
#include <optional>

struct MeasurePoint {
    bool set = false;
    float value = 0;

    bool operator==(const MeasurePoint&) const = default;
};

// Along the scan, across the weld, in depth. Each has two points.
enum Measurement { MeasureLength, MeasureIndex, MeasureDepth };
using MeasurePoints = std::array<MeasurePoint, 6>;  // L1, L2, X1, X2, D1, D2

// Files hold these numbers.
enum ProfileMode {
    ProfileIndex = 0,  // side view and end view show the slices through one point of the top view
    ProfileDepth = 1,  // the top view shows one depth
    ProfileNone = 2,
    ProfileAngle = 3  // one beam only
};

// The dialog owns it; the map's tools write it.
struct ProfileSettings {
    ProfileMode mode = ProfileNone;
    float scanPosition = 0, indexPosition = 0, depth = 0;
    std::optional<float> angle = {};  // degrees; not kept in files

    bool operator==(const ProfileSettings&) const = default;
};

struct MapSettings {
    float recordedGain = 0;  // dB
    std::optional<int> cursorColumn = {};
    bool cursorMarked = false;
    MeasurePoints points = {};
    float depthWindowStart = 0, depthWindowEnd = 0;
    ProfileSettings profile = {};

    bool operator==(const MapSettings&) const = default;
};
