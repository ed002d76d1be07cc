#include "setup/DeviceLink.h"

namespace {
CDeviceLink* programLink = nullptr;
}

CDeviceLink* CDeviceLink::Get() {
    return programLink;
}
void CDeviceLink::Set(CDeviceLink* link) {
    programLink = link;
}

void SendPulserCommand(PulserCommand command, const Payload& payload) {
    if (programLink && programLink->IsUp()) programLink->Send(static_cast<uint32_t>(command), payload.Bytes());
}
