// The view and the overlap that fit a kind of scan, for tiles, preview, live screens and reviews. The caller owns them
// and creates their windows.
#pragma once

#include "bscan/BScan.h"
#include "bscan/BScanOverlap.h"

// Both take a SCAN_KIND; unknown kinds get those of the sector scan.
OwnedWindow<CCTLT_BScan> MakeBScanView(int scanKind);
OwnedWindow<CCTLT_BScanOverlap> MakeOverlapView(int scanKind);

// After a view has loaded a file for review: its set-up gets a shot for each stored line, and depths count from the
// surface. The rays stay those of the file, unless it has too few.
void PrepareReview(CCTLT_BScan& view);
