// How strong the echoes in a mark are. The report of a result asks; no window is needed.
#pragma once

#include "cscan/ScanReport.h"

struct CScanRecord;

// In the box of each mark, on the strips that it names. Marks that name no strip with amplitudes are left out.
MarkAmplitudes MeasureMarks(const CScanRecord& scan);
