// The TOFD channel of the starter sets, which StarterFiles writes: two like probes face each other across a plate's
// weld and cross at two thirds of its thickness, with longitudinal waves.
#pragma once

#include <memory>

class CTofd;
class ScanSetup;

// From the scan that stands on both sides. The beam is wired for the connected instrument; opening rewires it.
std::unique_ptr<CTofd> MakeStarterTofd(const ScanSetup& scan);
