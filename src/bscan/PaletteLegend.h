// The colour scales of a report's B-scans, for the reports of tiles and of C-scan results.
#pragma once

#include <span>

#include "report/ReportParts.h"

class CCTLT_BScan;

ColorScale ColorScaleOf(const CCTLT_BScan& view, bool dac);

// That of the first linear view; `withDac`: and that of the first one that shows levels over its DAC curve.
void PrintPaletteLegends(CPrinter& printer, std::span<const CCTLT_BScan* const> views, bool withDac);
