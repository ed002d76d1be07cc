// The TOFD channel of the starter sets, which StarterFiles writes: two probes face each other across the weld
// and cross at two thirds of the West thickness, with longitudinal waves.
#pragma once

#include <memory>

class CTofd;
class ScanSetup;

// From the scans of the two sides; a joint's back walls must be level. Depths count from the West surface. The beam is
// wired for the connected instrument; opening rewires it.
std::unique_ptr<CTofd> MakeStarterTofd(const ScanSetup& west, const ScanSetup& east);
