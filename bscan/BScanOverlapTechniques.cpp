#include "bscan/BScanOverlapTechniques.h"

#include "bscan/PlateSection.h"
#include "setup/ScanSetup.h"

// --- Plate

bool CCTL_BScanOverlapMavIncSector::CanDraw(const ScanSetup& setup) const {
    return setup.GetScanKind() != KindCurved && setup.GetScanKind() != KindAsymmetric;
}

SectionFrame CCTL_BScanOverlapMavIncSector::LayOut(const ScanSetup& setup, QSize image) const {
    return LayOutPlate(PlateSection::Centred(setup), image, false);
}

void CCTL_BScanOverlapMavIncSector::DrawWeld(const ScanSetup& setup, const SectionFrame& frame,
                                             SectionLayers& layers) const {
    DrawPlateWeld(PlateSection::Centred(setup), frame, layers);
}
