#include "setup/Pulrec.h"

#include "platform/Registry.h"

void CPulrec::Write(bool, FileWriter&) const {}
void CPulrec::Read(FileReader&, int) {}
void CPulrec::SetDefaults() {}
void CPulrec::SaveToRegistry(RegistryKey&) {}
void CPulrec::LoadFromRegistry(const RegistryKey&) {}
void CPulrec::ResetToDefaults() {}
void CPulrec::Update(bool) {}
bool CPulrec::OnBeforeDecrease(int index) {
    return CParamCollection::OnBeforeDecrease(index);
}
bool CPulrec::OnBeforeIncrease(int index) {
    return CParamCollection::OnBeforeIncrease(index);
}
void CPulrec::OnAfterDecrease(int, float) {}
void CPulrec::OnAfterIncrease(int, float) {}
void CPulrec::OnParameterChanged(int) {}
void CPulrec::SetNotifyWindow(WindowHandle window) {
    m_notify = window;
}

void CPulrec::SetAttDisp(int on) {
    SetItemValue(AttDisp, static_cast<float>(on));
}
void CPulrec::SetDacCurve(int value) {
    SetItemValue(DacCurve, static_cast<float>(value));
}
void CPulrec::SetDbPerMm(float value) {
    SetItemValue(DbPerMm, value);
}
void CPulrec::SetDisplayDelay(float microseconds, bool) {
    SetItemValue(DisplayDelay, microseconds);
}
void CPulrec::SetDisplay(int mode, bool, bool) {
    SetItemValue(Display, static_cast<float>(mode));
}
void CPulrec::SetFilter(int on, bool, bool) {
    SetItemValue(Filter, static_cast<float>(on));
}
void CPulrec::SetFrequencyMax(float MHz, bool, bool) {
    SetItemValue(FrequencyMax, MHz);
}
void CPulrec::SetFrequencyMin(float MHz, bool, bool) {
    SetItemValue(FrequencyMin, MHz);
}
void CPulrec::SetFiringLevel(int level, bool, bool) {
    SetItemValue(FiringLevel, static_cast<float>(level));
}
void CPulrec::SetGain(float dB, bool) {
    SetItemValue(Gain, dB);
}
void CPulrec::SetPrf(int Hz, bool, bool) {
    SetItemValue(Prf, static_cast<float>(Hz));
}
void CPulrec::SetPulseWidth(int ns, bool) {
    SetItemValue(PulseWidth, static_cast<float>(ns));
}
void CPulrec::SetRange(float range, bool) {
    SetItemValue(Range, range);
}
void CPulrec::SetReject(int percent, bool, bool) {
    SetItemValue(Reject, static_cast<float>(percent));
}
void CPulrec::SetCurveValue(int, int) {}
void CPulrec::SetDacPointCount(int) {}
void CPulrec::SendCommand1030() {}
void CPulrec::SendDeviceParams() {}

void CPulrec::UpdateTiming() {}
void CPulrec::UpdateSampling() {}
void CPulrec::UpdateReceiver() {}

void CPulrec::SetFreezeMode(int mode, bool) {
    m_freezeMode = mode;
}
void CPulrec::Unfreeze() {}
int CPulrec::StepFreezeMode() {
    return m_nextFreezeMode;
}
void CPulrec::SaveFreezeState(RegistryKey&) const {}
void CPulrec::LoadFreezeState(const RegistryKey&) {}
void CPulrec::SetChannelInfo(bool on, float dB) {
    m_reviewGainOn = on;
    m_reviewGain = dB;
}
void CPulrec::ProcessAScan(int16_t*, const int16_t*, int, int) const {}
void CPulrec::ApplyGain(int16_t*, const int16_t*, float, int, int, int, int, int, int) {}
void CPulrec::UpdateFftLimits(bool) {}
bool CPulrec::IsFftAllowed() const {
    return false;
}
void CPulrec::AttachPainter(CAScanView* window) {
    m_window = window;
}

void CPulrec::BuildEnvelope(int) {}
void CPulrec::BuildEnvelope(int, std::span<const DAC_POINT>, Trace&) const {}
void CPulrec::BuildDbPerMmPoints() {}
bool CPulrec::RecordDacPoint() {
    return false;
}
int CPulrec::GetMaxDacAmplitude() const {
    return 0;
}
void CPulrec::SetDacPoints(const DacTable& points, int) {
    m_dacPoints = points;
}
int16_t CPulrec::GetCurveSample(int) const {
    return 0;
}
void CPulrec::ShowDacCurve() {}
void CPulrec::ShowCurveGains() {}
void CPulrec::SaveCurveGains() {}
void CPulrec::RestoreCurveGains() {}
void CPulrec::ClearDbPerMm() {}
void CPulrec::WriteDacBlock(FileWriter&, bool) const {}
void CPulrec::ReadDacBlock(FileReader&) {}
void CPulrec::EndBatch() {
    --m_batch;
}
