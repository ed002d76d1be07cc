// The inspection report of a result: shared data, strips, the settings of scans and channels, defects, weld, palettes.
// The result review calls it with an empty printer.
#pragma once

class CCTL_CScanCollection;
class CPrinter;
class CReviewedScan;
class BScanViews;

void PrintResultReport(CPrinter& printer, const CReviewedScan& result, const CCTL_CScanCollection& strips,
                       const BScanViews& views);
