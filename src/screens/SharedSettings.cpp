#include "screens/SharedSettings.h"

#include "base/AppState.h"
#include "link/AcquisitionHub.h"
#include "platform/Registry.h"
#include "setup/ColorRepresentation.h"
#include "setup/ScanSetup.h"

namespace {

const QString UseDacSetting = QStringLiteral("DacCheckB");

}  // namespace

bool LoadUseDac() {
    const auto key = Registry::Open(DefaultRegistryKey);
    return key && key->Dword(UseDacSetting) == 1;
}

void SaveUseDac(bool on) {
    Registry::Create(DefaultRegistryKey).WriteDword(UseDacSetting, on);
}

void SaveScanColors(const AcquisitionHub& hub) {
    if (const ScanSetup* first = hub.GetSetup(0))
        first->GetColorRepresentation()->SaveToRegistry(first->GetBaseRegistryKey());
}
