// Small dialogs that live screens and reviews open; each runs over the grey layer. Looking changes nothing.
#pragma once

#include "panels/InstrumentReport.h"

class CWnd;

void ShowInstrument(CWnd* parent, const InstrumentReport& report);
void ShowProbeData(CWnd* parent, ScanSetup& setup);
// Where the probes of the hub's conventional channels lie along the scan. Without channels: nothing.
void AskChannelOffsets(CWnd* parent, AcquisitionHub& hub);
