// Channels as the preview hands them to the pulser-receiver dialog: for tests, the trial program and the benchmark.
#pragma once

#include "beam/BeamMakers.h"
#include "settings/PulrecRules.h"
#include "setup/ScanSetup.h"

inline std::unique_ptr<ScanSetup> MakeSampleCoupling(bool live = true, int kind = KindSector) {
    RegisterBeamMakers();
    auto setup = std::make_unique<ScanSetup>(ScanSetupOptions{
        .kind = kind, .side = SideWest, .mode = ScanMode::Settings, .registerInHub = live, .coupling = true});
    SetWallThickness(*setup, static_cast<float>(20 / setup->GetUnitLength()));
    setup->GetFocalLaw()->SetFocalDepth(Emitting, setup->GetFocalLaw()->GetThickness());
    setup->GetFocalLaw()->StoreAperture(Emitting, 8);
    FixCouplingValues(*setup);
    return setup;
}
