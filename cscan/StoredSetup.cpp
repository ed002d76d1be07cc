#include "cscan/StoredSetup.h"

#include "setup/ParamIds.h"
#include "setup/ScanSetup.h"

// Showing a beam gives the law that beam's angle and leaves its probe delay. Computed anew, the probe delay would no
// longer match the display delay, and every sound path would be off by millimetres.
void UpdateStoredSetup(ScanSetup& setup) {
    auto& law = *setup.GetFocalLaw();
    const float probeDelay = law.GetProbeDelay(), displayDelay = setup.GetPulrec()->GetValue(CPulrec::DisplayDelay);
    setup.UpdateAll();
    law.ForceItemValue(law.FindById(ParamId::ProbeDelay)->GetIndex(), probeDelay);
    setup.GetPulrec()->StoreDisplayDelay(displayDelay);
    setup.GetMeasure()->UpdateGates(CBaseMeasure::BothGates);
}
