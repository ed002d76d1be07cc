#include "beam/BeamMakers.h"

#include "beam/FocalLawCU.h"
#include "beam/FocalLawInc.h"
#include "beam/GeoMavron.h"
#include "beam/GeoMavronAsym.h"
#include "setup/ScanSetup.h"
#include "setup/SetupMakers.h"

void RegisterBeamMakers() {
    SetupMakers& makers = SetupMakers::Get();
    for (const int kind : {KindGeneral, KindSector, KindInclined, KindAsymmetric})
        makers.laws[kind] = [](ScanSetup* owner) { return std::make_unique<CFocalLawInc>(owner); };
    makers.laws[KindCurved] = [](ScanSetup* owner) { return std::make_unique<CFocalLawCU>(owner); };
    for (const int kind : {KindSector, KindCurved})
        makers.geometries[kind] = [](ScanSetup* owner) { return std::make_unique<CGeoMavron>(owner); };
    makers.geometries[KindAsymmetric] = [](ScanSetup* owner) { return std::make_unique<CGeoMavronAsym>(owner); };
}
