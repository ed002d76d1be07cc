#include "settings/DeviceDialogs.h"

#include "link/InstrumentSession.h"
#include "settings/EncSettings.h"
#include "settings/ExternalTrigger.h"
#include "setup/Pulrec.h"
#include "setup/ScanSetup.h"
#include "ui/ModalOverGray.h"

namespace {
void SendSmallBeam(ScanSetup& setup) {
    {
        const SendBlock untilComplete;
        setup.GetPulrec()->SetPulseWidth(40);
        setup.GetFocalLaw()->SetAperture(Emitting, 1);
        setup.GetPulrec()->SetPrf(500);
    }
    AcquisitionHub& hub = InstrumentSession::Get()->GetHub();
    hub.ForgetSentBeams();
    hub.SendBeamRecords();
    hub.SendBeamSampleCounts();
    setup.GetPulrec()->SendDeviceParams();
}
}  // namespace

void RunEncoderSettings(CWnd* parent) {
    ScanSetup setup({.kind = KindInclined, .mode = ScanMode::Settings, .registerInHub = true});
    SendSmallBeam(setup);
    CDLG_EncSettings dialog(setup.IsInch());
    DoModalOverGrayScreen(parent, dialog);
}

void RunTriggerSettings(CWnd* parent) {
    CDLG_ExternalTrigger dialog;
    DoModalOverGrayScreen(parent, dialog);
}
