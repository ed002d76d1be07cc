// The last step of reading a set-up that comes with its A-scans. The readers of results and technique files call it.
#pragma once

class ScanSetup;

// ScanSetup::UpdateAll, but the delays stay those of the file, so that gates and readouts lie on the samples as they
// did. The points of the DAC curve, which these files lack, are found again.
void UpdateStoredSetup(ScanSetup& setup);
