#include "bscan/BScanMakers.h"

#include "bscan/BScanMavIncSector.h"
#include "bscan/BScanOverlapTechniques.h"

OwnedWindow<CCTLT_BScan> MakeBScanView(int /*scanKind*/) {
    return MakeWindow<CCTL_BScanMavIncSector>();
}

OwnedWindow<CCTLT_BScanOverlap> MakeOverlapView(int /*scanKind*/) {
    return MakeWindow<CCTL_BScanOverlapMavIncSector>();
}
