// How strong the echoes in a mark are. The report of a result asks; no window is needed.
#pragma once

#include <map>

#include "cscan/ScanVolume.h"

class ScanSetup;
struct CScanRecord;
struct Mark;

// Its cells on a strip.
CellBox CellsOf(const Mark& mark, const CScanVolume& volume, const ScanSetup& setup);

// By number, in dB: the greatest amplitude in the box of the mark, on the strips that it names; none where no echo
// lies. Marks that name no strip with amplitudes are left out.
std::map<int, std::optional<float>> MeasureMarks(const CScanRecord& scan);
