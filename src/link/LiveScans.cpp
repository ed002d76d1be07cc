#include "link/LiveScans.h"

#include "setup/SetupHub.h"

LiveScans& LiveScans::Get() {
    static LiveScans* const scans = new LiveScans;  // never destroyed: when the display is lost nobody has cleared it
    return *scans;
}

void LiveScans::Remove(const ScanSetup* scan) {
    std::erase_if(m_scans, [scan](const auto& owned) { return owned.get() == scan; });
}

// Each leaves its colours in the settings: those of the first in the hub remain.
void LiveScans::Clear() {
    const CSetupHub& hub = *CSetupHub::Get();
    for (int last = hub.GetSetupCount() - 1; last >= 0; --last) Remove(hub.GetSetup(last));
}
