// All that other rooms see of the defect windows.
#pragma once

#include "defects/DefectScan.h"
#include "ui/BaseDialog.h"

// Finds the defects of a review's scan and shows their table above the grey layer.
void RunDefectTable(CWnd* parent, const DefectScan& scan);
// Not yet a window. None: the file can't be shown, and the operator was told why.
OwnedWindow<CBaseDialog> MakeDefectReview(const QString& path);
// Fills cscan/MarkDialogs.h, at start-up.
void RegisterMarkDialogs();
