// The colour scales of a report's B-scans, for the reports of tiles and of C-scan results.
#pragma once

#include <span>

class CCTLT_BScan;
class CPrinter;

// That of the first linear view; `withDac`: and that of the first one that shows levels over its DAC curve.
void PrintPaletteLegends(CPrinter& printer, std::span<const CCTLT_BScan* const> views, bool withDac);
