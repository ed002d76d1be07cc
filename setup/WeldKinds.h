// The scan kinds with which a weld is inspected: plate, pipe, asymmetric joint. For those who go through all of them.
#pragma once

#include <array>

#include "setup/ScanSetup.h"

inline constexpr std::array<int, 3> WeldKinds{KindSector, KindCurved, KindAsymmetric};
