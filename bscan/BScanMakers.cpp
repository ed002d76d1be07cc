#include "bscan/BScanMakers.h"

#include "bscan/BScanMavAsmIncSec.h"
#include "bscan/BScanMavCUMavron.h"
#include "bscan/BScanMavIncSector.h"
#include "bscan/BScanOverlapTechniques.h"

OwnedWindow<CCTLT_BScan> MakeBScanView(int scanKind) {
    const SectionKind kind = SectionKindOf(scanKind);
    if (kind == SectionKind::Pipe) return MakeWindow<CCTL_BScanMavCUMavron>();
    if (kind == SectionKind::Asymmetric) return MakeWindow<CCTL_BScanMavAsmIncSec>();
    return MakeWindow<CCTL_BScanMavIncSector>();
}

OwnedWindow<CCTLT_BScanOverlap> MakeOverlapView(int scanKind) {
    const SectionKind kind = SectionKindOf(scanKind);
    if (kind == SectionKind::Pipe) return MakeWindow<CCTL_BScanOverlapMavCUMavron>();
    if (kind == SectionKind::Asymmetric) return MakeWindow<CCTL_BScanOverlapMavAsm>();
    return MakeWindow<CCTL_BScanOverlapMavIncSector>();
}
