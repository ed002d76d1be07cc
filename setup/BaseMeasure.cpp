#include "setup/BaseMeasure.h"

#include <cmath>

#include "base/LDBReader.h"
#include "setup/ChoiceTexts.h"
#include "setup/ReadoutChoice.h"
#include "setup/ScanSetup.h"

// Rules that tie values together: readouts of a gate that is off are skipped and reset, and a gate level in RF is never
// so close to the centre line that noise would reach it.

namespace {

constexpr double RfFull = 256, RectifiedFull = 511;  // samples for 100 %
constexpr SampleScale RfScale{0, RfFull, -511, 512, true};
constexpr SampleScale RectifiedScale{0, RectifiedFull, std::numeric_limits<int>::min(), 1023, false};
constexpr float Saturated = 3;        // amplitude of a saturated sample in gate A
constexpr float HighestShown = 1.3f;  // amplitudes above aren't measured

enum Text { Mm = 16, MicroSecond = 19, Decibel = 20, Inch = 21, Percent = 70, On = 76, Off = 77, BelowThreshold = 110 };

// Readout code of a choice; a dual pulser has path times where a single one has depths.
int CodeOfChoice(int choice, bool dual) {
    static constexpr std::array<int, 20> single{0, 1, 2, 5, 6, 7, 8, 9, 10, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23};
    if (choice < 0 || choice >= static_cast<int>(single.size())) return 0;
    const int code = single[static_cast<size_t>(choice)];
    if (dual && (code == 5 || code == 6 || code == 13 || code == 14)) return code - 2;
    return code;
}

}  // namespace

enum class CBaseMeasure::Quantity { None, Time, Path, TotalTime, TotalPath, Depth, Distance, Level, Height, Curve };

struct CBaseMeasure::ReadoutCode {
    Quantity quantity;
    int gate;  // 0 A, 1 B, 2 the difference B - A
};

// --- Items

void CBaseMeasure::SetDefaults() {
    const ScanSetup* setup = GetOwner();
    const bool inch = setup && setup->IsInch();
    const bool pair = setup && setup->IsTofdPair();
    CreateItems(pair ? Base + 1 : Base);

    const auto length = [&](Item index, int16_t id, const char* name, int label, float mm, float inches) {
        PARAM_DEFINITION d{
            .index = int16_t(index), .id = id, .name = QLatin1String(name), .label = label, .defaultStep = 4};
        d.unit = inch ? Inch : Mm;
        d.maximum = inch ? 295.3f : 7500;
        d.defaultValue = inch ? inches : mm;
        d.decimals = inch ? 3 : 1;
        if (inch)
            d.steps = {0.001f, 0.002f, 0.005f, 0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1, 2, 5};
        else
            d.steps = {0.1f, 0.2f, 0.5f, 1, 2, 5, 10, 20, 50, 100};
        DefineItem(d);
    };
    length(aStart, 1005, "aStart", 43, 30, 1.181f);
    length(aWidth, 1007, "aWidth", 45, 40, 1.575f);
    length(bStart, 1008, "bStart", 48, 50, 1.969f);
    length(bWidth, 1011, "bWidth", 50, 20, 0.787f);

    const auto level = [&](Item index, int16_t id, const char* name, int label, float value) {
        DefineItem({.index = int16_t(index),
                    .id = id,
                    .name = QLatin1String(name),
                    .label = label,
                    .unit = Percent,
                    .minimum = -95,
                    .maximum = 95,
                    .defaultValue = value,
                    .steps = {1, 2, 5, 10, 20, 50},
                    .defaultStep = 3});
        GetItem(index)->SetMin(1, false);  // negative levels exist in RF only
    };
    level(aThreshold, 1006, "aThreshold", 46, 20);
    level(bThreshold, 1010, "bThreshold", 47, 40);

    const auto choice = [&](Item index, int16_t id, const char* name, int label, std::vector<QString> choices) {
        DefineItem({.index = int16_t(index),
                    .id = id,
                    .name = QLatin1String(name),
                    .kind = ParamChoice,
                    .label = label,
                    .choices = std::move(choices),
                    .wrap = true});
    };
    choice(AlarmLogicA, 1001, "AlarmLogicA", 56, LangTexts({72, 73}));
    choice(AlarmLogicB, 1002, "AlarmLogicB", 56, LangTexts({72, 73}));
    choice(AlarmSwitchA, 1003, "AlarmSwitchA", 55, LangTexts({Off, On}));
    choice(AlarmSwitchB, 1004, "AlarmSwitchB", 55, LangTexts({Off, On}));
    choice(aSwitch, 1000, "aSwitch", 44, LangTexts({Off, On}));
    choice(bSwitch, 1009, "bSwitch", 49, LangTexts({Off, On}));
    choice(MeasMode, 1041, "MeasMode", 58, LangTexts({91, 90, 107, 108}));
    choice(MeasValue, 1042, "MeasValue", 57, GetReadoutNames());
    choice(SetupGate, 1076, "SetupGate", 54, LangTexts({88, 89}));

    if (!pair) return;
    PARAM_DEFINITION base{.index = Base, .id = 1121, .name = QStringLiteral("Base"), .label = 185, .defaultStep = 3};
    base.unit = inch ? Inch : Mm;
    base.minimum = inch ? 1 : 25;
    base.maximum = inch ? 40 : 1000;
    base.defaultValue = inch ? 4 : 100;
    base.decimals = inch ? 1 : 0;
    if (inch)
        base.steps = {0.1f, 0.2f, 0.5f, 1, 2, 5};
    else
        base.steps = {1, 2, 5, 10, 20, 50};
    DefineItem(base);
}

void CBaseMeasure::Update(bool) {
    UpdateGates(BothGates);
}

bool CBaseMeasure::IsRf() const {
    return GetOwner()->GetPulrec()->GetIntValue(CPulrec::Display) == CPulrec::DisplayRf;
}

// --- Gates

TraceAxis CBaseMeasure::GetTraceAxis() const {
    const CBaseFocalLaw2D& law = *GetOwner()->GetFocalLaw();
    const CPulrec& pulrec = *GetOwner()->GetPulrec();
    return {pulrec.GetValue(CPulrec::Range), law.GetUSVelocity(), pulrec.GetValue(CPulrec::DisplayDelay),
            law.GetProbeDelay()};
}

void CBaseMeasure::UpdateGates(int gates) {
    struct GateItems {
        int start, width, on, level;
    };
    static constexpr std::array<GateItems, 2> items{
        {{aStart, aWidth, aSwitch, aThreshold}, {bStart, bWidth, bSwitch, bThreshold}}};
    const TraceAxis axis = GetTraceAxis();
    CAScanView* window = GetOwner()->GetPulrec()->GetPainter();
    for (int i = 0; i < 2; ++i) {
        if (!(gates & (i == 0 ? GateA : GateB))) continue;
        const GateItems& item = items[static_cast<size_t>(i)];
        GateRecord& gate = m_gates[static_cast<size_t>(i)];
        gate.on = GetIntValue(item.on) != 0;
        axis.Place(gate, GetValue(item.start), GetValue(item.width));
        gate.level = static_cast<int16_t>(GetIntValue(item.level));
        if (window) window->SetGate(i, gate.on, gate.start, gate.width, gate.level);
    }
}

void CBaseMeasure::ApplyGateDrag(int gate, float start, float width, int16_t level) {
    if (gate != 0 && gate != 1) return;
    const TraceAxis axis = GetTraceAxis();
    SetItemValue(gate == 0 ? aStart : bStart, std::max(0.f, axis.PathAt(start)));
    if (width >= -0.1f) SetItemValue(gate == 0 ? aWidth : bWidth, width * axis.range);
    SetItemValue(gate == 0 ? aThreshold : bThreshold, level);
    UpdateGates(gate == 0 ? GateA : GateB);
    ShowFrozenTrace();
}

void CBaseMeasure::EvaluateAScan(const int16_t* samples, int count) {
    if (!samples || count < 0 || count > CPulrec::TraceSize) return;
    const ScanSetup& setup = *GetOwner();
    CPulrec& pulrec = *setup.GetPulrec();
    std::memmove(pulrec.GetAScanBuffer(), samples, static_cast<size_t>(count) * sizeof(int16_t));
    pulrec.SetSampleCount(count);

    m_results = {};
    const int display = pulrec.GetIntValue(CPulrec::Display);
    if (display != CPulrec::DisplayFft) {
        const std::span trace(pulrec.GetAScanBuffer(), static_cast<size_t>(count));
        const SampleScale& scale = display == CPulrec::DisplayRf ? RfScale : RectifiedScale;
        m_results[0] = EvaluateGate(trace, m_gates[0], scale, Saturated);
        m_results[1] = EvaluateGate(trace, m_gates[1], scale, 0);
        for (int gate = 0; gate < 2; ++gate) {
            GateEvaluation& result = m_results[static_cast<size_t>(gate)];
            result.measured = ChooseEcho(result, gate, GetIntValue(MeasValue), GetIntValue(MeasMode));
        }
    }
    if (CAScanView* window = pulrec.GetPainter())
        for (int i = 0; i < 2; ++i) {
            const EchoPoint& echo = m_results[static_cast<size_t>(i)].measured;
            window->SetMarker(i, echo.position, echo.amplitude);
        }
}

int CBaseMeasure::EvaluateHits(std::span<const int16_t> samples, std::span<HIT_RECORD> hits, int windowStart,
                               int windowEnd) {
    const int end = static_cast<int>(samples.size()) - 1;
    if (end < 1) return 0;
    const GateRecord& gate = m_gates[0];
    int first = std::max(RoundHalfAway(end * static_cast<double>(gate.start)), 0);
    int last = std::min(RoundHalfAway(end * (static_cast<double>(gate.start) + static_cast<double>(gate.width))), end);
    if (windowStart > 0) first = std::max(first, windowStart);
    if (windowEnd > 0) last = std::min(last, windowEnd - 1);

    const bool rf = IsRf();
    const int threshold = std::abs(RoundHalfAway(GetIntValue(aThreshold) * (RectifiedFull / 100)));
    const float perSample = GetOwner()->GetPulrec()->GetValue(CPulrec::Range) / static_cast<float>(end);
    const SoundProjection projection = GetProjection();
    const int room = std::min(static_cast<int>(hits.size()), MaxHits);
    int count = 0;
    const auto add = [&](int kind, int index, int amplitude) {
        const float path = static_cast<float>(index) * perSample;
        hits[static_cast<size_t>(count++)] = {static_cast<float>(amplitude), static_cast<int16_t>(index),
                                              static_cast<int16_t>(kind), projection.Y(path), projection.X(path)};
    };

    int peak = -1, peakValue = 0;  // of the run that is open
    for (int i = first; i <= last; ++i) {
        const int sample = samples[static_cast<size_t>(i)];
        const int value = rf ? 2 * std::abs(sample) : sample;
        if (value >= threshold) {
            if (peak < 0) {
                if (count + 2 > room) break;
                add(2, i, value);
            }
            if (peak < 0 || value > peakValue) {
                peak = i;
                peakValue = value;
            }
        } else if (peak >= 0) {
            add(1, peak, peakValue);
            peak = -1;
        }
    }
    if (peak >= 0) add(1, peak, peakValue);
    return count;
}

SoundProjection CBaseMeasure::GetProjection() const {
    return ProjectRay(GetOwner()->GetRaysManager()->GetCurrentRay(), GetOwner()->GetFocalLaw()->GetEmitIncidence());
}

int CBaseMeasure::GetLegCount() const {
    return std::max(1, RoundHalfAway(static_cast<double>(GetOwner()->GetFocalLaw()->GetEmitSkip()) / 0.5));
}

bool CBaseMeasure::GetAlarmState(int gate) const {
    const bool a = gate == 0;
    const GateRecord& record = GetGate(gate);
    if (!record.on || GetIntValue(a ? AlarmSwitchA : AlarmSwitchB) == 0) return false;
    const bool onEcho = GetIntValue(a ? AlarmLogicA : AlarmLogicB) == 0;
    return m_results[a ? 0 : 1].crossing.Exists() == onEcho;
}

// --- Readouts

CBaseMeasure::Readout CBaseMeasure::FormatLength(float length) const {
    return {length, QString::number(static_cast<double>(length), 'f', m_lengthDecimals) + QLatin1Char(' ') +
                        LangText(GetOwner()->IsInch() ? Inch : Mm)};
}

CBaseMeasure::Readout CBaseMeasure::FormatReadout(int code, const int16_t* dacCurve) const {
    using Q = Quantity;
    static constexpr std::array<ReadoutCode, 24> codes{{
        {Q::None, 0},      {Q::Time, 0},  {Q::Path, 0},     {Q::TotalTime, 0}, {Q::TotalPath, 0}, {Q::Depth, 0},
        {Q::Distance, 0},  {Q::Level, 0}, {Q::Height, 0},   {Q::Time, 1},      {Q::Path, 1},      {Q::TotalTime, 1},
        {Q::TotalPath, 1}, {Q::Depth, 1}, {Q::Distance, 1}, {Q::Level, 1},     {Q::Height, 1},    {Q::Time, 2},
        {Q::Path, 2},      {Q::Depth, 2}, {Q::Distance, 2}, {Q::Level, 2},     {Q::Curve, 0},     {Q::Curve, 1},
    }};
    const ScanSetup& setup = *GetOwner();
    const CBaseFocalLaw2D& law = *setup.GetFocalLaw();
    if (code < 0) code = CodeOfChoice(GetIntValue(MeasValue), !law.IsSinglePulser());
    if (code >= static_cast<int>(codes.size())) return {};
    const auto [quantity, gate] = codes[static_cast<size_t>(code)];
    if (quantity == Q::None) return {};
    if (quantity == Q::Level || quantity == Q::Height || quantity == Q::Curve)
        return FormatAmplitude(quantity, gate, dacCurve);

    // Modes that look at tops fall back to the flank where the top is cut off.
    const auto position = [this](int g) {
        const GateEvaluation& result = m_results[static_cast<size_t>(g)];
        const int mode = GetIntValue(MeasMode);
        const EchoPoint& top = mode == 1 ? result.maximum : result.firstPeak;
        return (mode == 1 || mode == 3) && std::abs(top.amplitude) < 2 ? top : result.crossing;
    };
    const EchoPoint echo = position(gate == 1 ? 1 : 0);
    const EchoPoint second = gate == 2 ? position(1) : echo;
    if (!echo.Exists() || !second.Exists()) return {-1, LangText(BelowThreshold)};

    const TraceAxis axis = GetTraceAxis();
    const float speed = axis.GetSpeed();
    const auto value = [&, quantity = quantity](const EchoPoint& at) {
        const float path = std::max(0.f, axis.PathAt(at.position));
        switch (quantity) {
            case Q::Time:
                return speed > 0 ? path / speed : 0;
            case Q::TotalTime:
                return speed > 0 ? axis.displayDelay + axis.range * at.position / speed : 0;
            case Q::TotalPath:
                return 2 * path;
            case Q::Depth:
                return SoundPathToY(path);
            case Q::Distance:
                return SoundPathToX(path);
            default:
                return path;
        }
    };
    const float result = gate == 2 ? value(second) - value(echo) : value(echo);
    if (quantity != Q::Time && quantity != Q::TotalTime) return FormatLength(result);
    return {result, QString::number(static_cast<double>(result), 'f', 2) + QLatin1Char(' ') + LangText(MicroSecond)};
}

CBaseMeasure::Readout CBaseMeasure::FormatAmplitude(Quantity quantity, int gate, const int16_t* dacCurve) const {
    const auto top = [this](int g) {
        const GateEvaluation& result = m_results[static_cast<size_t>(g)];
        return GetIntValue(MeasMode) >= 2 ? result.firstPeak : result.maximum;
    };
    const EchoPoint echo = top(gate == 1 ? 1 : 0);
    const EchoPoint second = gate == 2 ? top(1) : echo;
    const float height = std::abs(echo.amplitude), secondHeight = std::abs(second.amplitude);
    if (!echo.Exists() || !second.Exists() || height <= 0 || secondHeight <= 0) return {-1, LangText(BelowThreshold)};
    if (height > HighestShown || secondHeight > HighestShown) return {1000, QStringLiteral("> 130%")};
    if (quantity == Quantity::Height)
        return {height * 100, QString::number(static_cast<double>(height) * 100, 'f', 1) + QLatin1Char('%')};

    float reference = std::abs(static_cast<float>(GetGate(gate).level)) / 100;
    if (gate == 2) {
        reference = height;
    } else if (quantity == Quantity::Curve) {
        const int16_t* curve = dacCurve ? dacCurve : GetOwner()->GetPulrec()->GetDacCurve();
        constexpr int Last = CPulrec::TraceSize - 1;
        const int index = std::clamp(RoundHalfAway(static_cast<double>(echo.position) * Last), 0, Last);
        reference = static_cast<float>(curve[index] / RectifiedFull);
    }
    if (reference <= 0) return {-1, LangText(BelowThreshold)};
    const float dB = 20 * std::log10(secondHeight / reference);
    return {dB, QString::number(static_cast<double>(dB), 'f', 1) + QLatin1Char(' ') + LangText(Decibel)};
}

// --- Changes

void CBaseMeasure::SetMeasValue(int value, bool announce) {
    ForceItemValue(MeasValue, static_cast<float>(value));
    if (announce) GetOwner()->GetPulrec()->OnParameterChanged(CPulrec::IdMeasValue);
}

void CBaseMeasure::OnItemSet(int index) {
    if (index == aStart || index == aWidth || index == aSwitch || index == aThreshold) UpdateGates(GateA);
    if (index == bStart || index == bWidth || index == bSwitch || index == bThreshold) UpdateGates(GateB);
}

bool CBaseMeasure::StepOverReadouts(bool up) {
    const auto target = JumpToReadout(GetIntValue(MeasValue), up, GetIntValue(aSwitch) != 0, GetIntValue(bSwitch) != 0,
                                      GetOwner()->GetDacMode() == CPulrec::DacOn);
    if (target) SetItemValue(MeasValue, static_cast<float>(*target));
    return target.has_value();
}

bool CBaseMeasure::OnBeforeDecrease(int index) {
    return CParamCollection::OnBeforeDecrease(index) || (index == MeasValue && StepOverReadouts(false));
}

bool CBaseMeasure::OnBeforeIncrease(int index) {
    return CParamCollection::OnBeforeIncrease(index) || (index == MeasValue && StepOverReadouts(true));
}

void CBaseMeasure::OnAfterDecrease(int index, float) {
    FollowStep(index, -5);
}
void CBaseMeasure::OnAfterIncrease(int index, float) {
    FollowStep(index, 5);
}

void CBaseMeasure::FollowStep(int index, float rfFloor) {
    if ((index == aThreshold || index == bThreshold) && IsRf() && std::abs(GetIntValue(index)) < 5)
        SetItemValue(index, rfFloor);
    if (index == aSwitch || index == bSwitch) FollowGateSwitch();
    OnItemSet(index);
    ShowFrozenTrace();
}

void CBaseMeasure::FollowGateSwitch() {
    const bool a = GetIntValue(aSwitch) != 0, b = GetIntValue(bSwitch) != 0;
    const int choice = GetIntValue(MeasValue);
    if ((ReadoutNeedsGate(choice, 0) && !a) || (ReadoutNeedsGate(choice, 1) && !b)) SetMeasValue(NoReadout, true);
    GetItem(MeasValue)->Enable(a || b);
    GetOwner()->GetPulrec()->FollowDacMode();  // DAC points are recorded from the echo in gate A
}

// No new trace comes that would show the change.
void CBaseMeasure::ShowFrozenTrace() {
    CPulrec& pulrec = *GetOwner()->GetPulrec();
    if (pulrec.GetFreezeMode() == CPulrec::FreezeLive) return;
    EvaluateAScan(pulrec.GetAScanBuffer(), pulrec.GetSampleCount());
    if (CAScanView* window = pulrec.GetPainter())
        window->ShowRawAScan(pulrec.GetAScanBuffer(), pulrec.GetSampleCount());
}
