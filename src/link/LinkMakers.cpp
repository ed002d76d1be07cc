#include "link/LinkMakers.h"

#include "link/Coupling.h"
#include "setup/SetupMakers.h"

void RegisterLinkMakers() {
    SetupMakers::Get().coupling = [](ScanSetup* setup) { return std::make_shared<CCoupling>(setup); };
}
