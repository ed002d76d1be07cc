// The overlap of each technique: the weld of its views, centred and without lettering. Made by MakeOverlapView.
#pragma once

#include "bscan/BScanOverlap.h"

class CCTL_BScanOverlapMavIncSector : public CCTLT_BScanOverlap {
 protected:
    bool CanDraw(const ScanSetup& setup) const override;
    SectionFrame LayOut(const ScanSetup& setup, QSize image) const override;
    void DrawWeld(const ScanSetup& setup, const SectionFrame& frame, SectionLayers& layers) const override;
};
