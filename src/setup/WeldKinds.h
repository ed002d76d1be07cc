// The scan kinds with which a weld is inspected: plate, pipe, asymmetric joint. For those who go through all of them,
// and for the viewers, which choose by a file's ending.
#pragma once

#include <array>

#include "setup/ScanSetup.h"

inline constexpr std::array<int, 3> WeldKinds{KindSector, KindCurved, KindAsymmetric};

int GetScanKindOfFile(const QString& path);  // of B-scans, maps and pulser-receiver files; KindSector for all others
