// The settings through which preview, live screens and reviews pass the operator's colours on to each other.
#pragma once

class AcquisitionHub;

// USE DAC: levels are shown against the DAC curve, where a scan has one.
bool LoadUseDac();
void SaveUseDac(bool on);

void SaveScanColors(const AcquisitionHub& hub);  // those of its first scan, which hold for all; without one nothing
