#include "setup/SetupHub.h"

namespace {
CSetupHub* programHub = nullptr;
}

CSetupHub* CSetupHub::Get() {
    return programHub;
}
void CSetupHub::Set(CSetupHub* hub) {
    programHub = hub;
}
