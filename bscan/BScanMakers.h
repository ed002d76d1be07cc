// The view that fits a kind of scan, for tiles, preview, live C-scan and reviews. The caller owns it and creates its
// window.
#pragma once

#include "bscan/BScan.h"

OwnedWindow<CCTLT_BScan> MakeBScanView(int scanKind);  // a SCAN_KIND; unknown kinds get the sector view
