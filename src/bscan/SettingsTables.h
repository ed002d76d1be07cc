// The tables in which reports tell the values of a set-up or a channel. The pages of the tiles and the report of a
// C-scan print them.
#pragma once

#include "panels/InstrumentReport.h"

class CConvPulrec;
class CPrinter;
class CTofd;
class ScanSetup;

// `gain`: its lines, as ListGain makes them. A review may have changed it since the recording.
void PrintSetupSettings(CPrinter& printer, const ScanSetup& setup, const std::optional<MarkedBeam>& beam,
                        const QStringList& gain);
void PrintChannelSettings(CPrinter& printer, const CConvPulrec& channel);
void PrintTofdSettings(CPrinter& printer, const CConvPulrec& channel, float gainChange);  // without gate and curve
void PrintTofdSettings(CPrinter& printer, const CTofd& record, const ScanSetup& first, float gainChange);
