// Whether a scan can run together with those chosen before: same weld, same pulser, and on each side one probe in one
// place. AddScan asks.
#pragma once

#include <vector>

#include "base/Texts.h"

class ScanSetup;

struct ChosenScans {
    const ScanSetup* reference;  // any of them; none: nothing is chosen
    const ScanSetup *west, *east;
};

// The names of what differs, each once.
std::vector<Text> FindMismatches(const ScanSetup& added, const ChosenScans& chosen);
