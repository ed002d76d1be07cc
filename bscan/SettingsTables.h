// The tables in which reports tell the values of a set-up or a channel. The pages of the tiles and the report of a
// C-scan print them.
#pragma once

class CConvPulrec;
class CPrinter;
class ScanSetup;

// `withBeam`: also the values that hold only for the selected beam.
void PrintSetupSettings(CPrinter& printer, const ScanSetup& setup, bool withBeam);
void PrintChannelSettings(CPrinter& printer, const CConvPulrec& channel);
void PrintTofdSettings(CPrinter& printer, const CConvPulrec& channel);  // without gate and curve
