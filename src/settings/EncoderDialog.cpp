#include "settings/EncoderDialog.h"

#include "base/Messages.h"
#include "link/InstrumentSession.h"

namespace {
constexpr int LinkTimer = 1;
constexpr int LinkPeriodMs = 500;
constexpr float RecordsPerSecond = 30;

InstrumentSession& Session() {
    return *InstrumentSession::Get();
}
}  // namespace

bool CEncoderDialog::IsLinkUp() {
    return Session().IsUp();
}

void CEncoderDialog::Command(DeviceCommandCode code, const Payload& payload) {
    Session().Send(code, payload.Bytes());
}

void CEncoderDialog::StartFrames() {
    Session().SetDataRate(RecordsPerSecond);
    Session().SetDataFlow(true);
}

bool CEncoderDialog::OnInitDialog() {
    CDialogNC::OnInitDialog();
    m_dataTarget.emplace(Handle());
    SetTimer(LinkTimer, LinkPeriodMs);
    return false;
}

void CEncoderDialog::OnDestroy() {
    m_dataTarget.reset();
    CDialogNC::OnDestroy();
}

void CEncoderDialog::OnTimer(int id) {
    if (id == LinkTimer && !IsLinkUp()) OnNoEncoder();
}

void CEncoderDialog::OnFrame(const INCOMING_DATA* record) {
    if (record && Session().GetHub().IsCompleteFrame(*record))
        record->encoderAvailable != 0 ? OnEncoderValues(*record) : OnNoEncoder();
    Command(CmdNextFrame);
}

LResult CEncoderDialog::OnMessage(int message, WParam wParam, LParam lParam) {
    switch (message) {
        case WMU_PA_ASCAN:
            OnFrame(PaAScan::FromOrNull(wParam));
            return 0;
        case WMU_PA_ASCAN_SYNC:
            OnFrame(PaAScanSync::FromOrNull(wParam));
            Session().GetDataProcessedEvent().Set();
            return 0;
        case WMU_CONV_ASCAN_SYNC:
            Session().GetConvDataProcessedEvent().Set();
            return 0;
        case WMU_ENCODER_NAMES:
        case WMU_ENCODER_LIST:  // a late answer to the dialog below
            return GetGivenParent() ? GetGivenParent()->Send(message, wParam, lParam) : 0;
        default:
            return CDialogNC::OnMessage(message, wParam, lParam);
    }
}
