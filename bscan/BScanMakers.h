// The view and the overlap that fit a kind of scan, for tiles, preview, live screens and reviews. The caller owns them
// and creates their windows.
#pragma once

#include "bscan/BScan.h"
#include "bscan/BScanOverlap.h"

// Both take a SCAN_KIND; unknown kinds get those of the sector scan.
OwnedWindow<CCTLT_BScan> MakeBScanView(int scanKind);
OwnedWindow<CCTLT_BScanOverlap> MakeOverlapView(int scanKind);
