#include "bscan/BScanMakers.h"

#include "bscan/BScanMavIncSector.h"

OwnedWindow<CCTLT_BScan> MakeBScanView(int /*scanKind*/) {
    return MakeWindow<CCTL_BScanMavIncSector>();
}
