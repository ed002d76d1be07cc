// The two reports of the table window: all defects with the whole map, and one defect on its own page.
#pragma once

#include "defects/DefectMap.h"
#include "report/Printer.h"

void PrintAllDefects(CPrinter& printer, const DefectScan& scan, const CDefectMap& map, const DefectList& defects);
void PrintOneDefect(CPrinter& printer, const DefectScan& scan, const CDefectMap& map, const DEFECT_RECORD& defect,
                    int defectCount);
