// The A-scan of a conventional channel: its gates, what is read off them, and freezing it.
#include <cmath>

#include "base/LDBReader.h"
#include "link/ConvPulrec.h"
#include "setup/ReadoutChoice.h"

namespace {

constexpr int Centre = 511;      // of RF samples
constexpr int Saturated = 1022;  // and above; RF: also 0
constexpr SampleScale RfScale{Centre, 256, 0, Saturated, true};
constexpr SampleScale RectifiedScale{0, CConvPulrec::FullHeight, std::numeric_limits<int>::min(), Saturated, false};
constexpr float SaturatedInGateA = 3;
constexpr float HighestShown = 2;  // of full height

enum TextNumber { Mm = 16, Microseconds = 19, Decibel = 20, Inches = 21, BelowThreshold = 110 };

const QString TooHigh = QStringLiteral("> 200%");

enum class Quantity { None, Time, Path, Depth, Distance, Level, Height, Curve };

struct Kind {
    Quantity quantity;
    int gate;  // 0 A, 1 B, 2 the difference B - A
};

constexpr Kind Kinds[] = {{Quantity::None, 0},     {Quantity::Time, 0},  {Quantity::Path, 0},     {Quantity::Depth, 0},
                          {Quantity::Distance, 0}, {Quantity::Level, 0}, {Quantity::Height, 0},   {Quantity::Time, 1},
                          {Quantity::Path, 1},     {Quantity::Depth, 1}, {Quantity::Distance, 1}, {Quantity::Level, 1},
                          {Quantity::Height, 1},   {Quantity::Time, 2},  {Quantity::Path, 2},     {Quantity::Depth, 2},
                          {Quantity::Distance, 2}, {Quantity::Level, 2}, {Quantity::Curve, 0},    {Quantity::Curve, 1}};
static_assert(std::size(Kinds) == ReadoutChoices);

double FactorOf(float dB) {
    return std::pow(10.0, double(dB) / 20);
}

struct GateItems {
    int isOn, start, width, threshold;
};
constexpr GateItems Gates[] = {{ConvItems::aSwitch, ConvItems::aStart, ConvItems::aWidth, ConvItems::aThreshold},
                               {ConvItems::bSwitch, ConvItems::bStart, ConvItems::bWidth, ConvItems::bThreshold}};

}  // namespace

void CConvPulrec::Trace::Set(std::span<const int16_t> from) {
    count = int(std::min(from.size(), samples.size()));
    std::copy_n(from.begin(), count, samples.begin());
}

// --- Gates

void CConvPulrec::UpdateGateMarkers(int gates) {
    const TraceAxis axis = GetAxis();
    for (int i = 0; i < 2; ++i) {
        if (!(gates & (i == 0 ? GateA : GateB))) {
            continue;
        }
        GateRecord& gate = m_gates[size_t(i)];
        gate.on = GetIntValue(Gates[i].isOn) != 0;
        axis.Place(gate, GetValue(Gates[i].start), GetValue(Gates[i].width));
        gate.level = int16_t(GetIntValue(Gates[i].threshold));
        if (m_view) {
            m_view->SetGate(i, gate.on, gate.start, gate.width, gate.level, false);
        }
    }
    ShowStored();
}

const GateRecord* CConvPulrec::GetGateResult(int gate) const {
    return gate == 0 || gate == 1 ? &m_gates[size_t(gate)] : nullptr;
}

bool CConvPulrec::IsGateInView(int gate) const {
    if ((gate != 0 && gate != 1) || GetIntValue(Gates[gate].isOn) == 0) {
        return false;
    }
    const float first = GetAxis().PathAt(0);
    const float last = GetAxis().PathAt(1);
    const float start = GetValue(Gates[gate].start);
    const float end = start + GetValue(Gates[gate].width);
    return start >= first && start <= last && end >= first && end <= last;
}

// --- A-scan

void CConvPulrec::ProcessAScan(std::span<const int16_t> samples) {
    m_stored.Set(samples);
    EvaluateStored();
}

void CConvPulrec::EvaluateStored() {
    m_results = {};
    if (GetDisplayMode() != DisplayFft) {
        const SampleScale& scale = IsRf() ? RfScale : RectifiedScale;
        for (int gate = 0; gate < 2; ++gate) {
            GateEvaluation& result = m_results[size_t(gate)];
            result = EvaluateGate(m_stored.Get(), m_gates[size_t(gate)], scale, gate == 0 ? SaturatedInGateA : 0);
            result.measured = ChooseEcho(result, gate, GetIntValue(MeasValue), GetIntValue(MeasMode));
        }
    }
    if (m_view) {
        for (int gate = 0; gate < 2; ++gate) {
            const EchoPoint& echo = m_results[size_t(gate)].measured;
            m_view->SetMarker(gate, echo.position, echo.amplitude);
        }
    }
}

// A frozen A-scan is evaluated again after a change; otherwise the next one comes soon.
void CConvPulrec::ShowStored() {
    if (!m_frozen) {
        return;
    }
    EvaluateStored();
    if (m_view) {
        const bool isTrace = GetDisplayMode() != DisplayFft;  // a spectrum is never stored
        m_view->ShowRawAScan(isTrace ? m_stored.samples.data() : nullptr, isTrace ? m_stored.count : 0);
    }
}

void CConvPulrec::ShowLiveAScan() {
    if (m_view) {
        m_view->ShowRawAScan(m_live.samples.data(), m_live.count);
    }
}

void CConvPulrec::AttachView(CAScanView2* view) {
    // The next channel in that window must not be taken for this one.
    if (m_view && !view) {
        m_view->ShowRawAScan(nullptr, 0);
    }
    m_view = view;
    ShowAll();
}

void CConvPulrec::ShowAll() {
    if (m_view) {
        m_view->SetDisplayMode(GetDisplayMode());
        m_view->SetAScan(0, m_dacCurve, true);
        m_view->SetRawState(m_frozen);
    }
    ShowCurves();
    ShowTexts();
    UpdateGateMarkers(BothGates);
}

void CConvPulrec::ShowTexts() {
    if (m_view) {
        m_view->SetInfoText1(GetItem(MeasValue)->GetValueText());
        m_view->SetInfoText2(GetItem(Gain)->GetValueText());
    }
}

void CConvPulrec::ShowCurves() {
    if (!m_view) {
        return;
    }
    for (int curve = 1; curve <= 3; ++curve) {
        const int dB = IsCurveMode() ? GetIntValue(Curve1 + curve - 1) : 0;
        m_view->SetCurveGain(curve, int16_t(dB), false);
    }
    m_view->SetCurvesVisible(GetDacPoints().size() >= 2 && (IsCurveMode() || GetIntValue(DacMode) == DacUpdate));
}

// --- Freeze and gain

void CConvPulrec::SetFreezeMode(bool frozen, bool keepReference) {
    if (!frozen && !m_frozen) {
        return;
    }
    m_frozen = frozen;
    if (!frozen) {
        LimitGain(false);
    } else if (!keepReference) {
        m_reference = m_stored;
        m_recordedGain = GetGain();
        LimitGain(true);
    }
    Notify(FreezeChanged);
    if (m_view) {
        m_view->SetRawState(frozen);
    }
}

void CConvPulrec::ScaleStored(float dB) {
    const double factor = FactorOf(dB);
    const int centre = GetDisplayMode() >= DisplayRf ? Centre : 0;
    m_stored.count = m_reference.count;
    for (int i = 0; i < m_reference.count; ++i) {
        // Saturated samples stay saturated: nobody knows how high the echo was.
        const int sample = m_reference.samples[size_t(i)];
        int scaled = sample;
        if (sample < Saturated && (sample > 0 || centre == 0)) {
            scaled = std::clamp(RoundHalfAway((sample - centre) * factor) + centre, 0, Saturated + 1);
        }
        m_stored.samples[size_t(i)] = int16_t(scaled);
    }
}

void CConvPulrec::ScaleSamples(const int16_t* from, int16_t* to, int count, float dB, bool rf) {
    if (!from || !to) {
        return;
    }
    const double factor = FactorOf(dB);
    for (int i = 0; i < count; ++i) {
        const int sample = from[i];
        int scaled = sample;
        if (rf && sample > 0 && sample < Saturated) {
            scaled = std::clamp(RoundHalfAway((sample - Centre) * factor) + Centre, 0, Saturated);
        } else if (!rf && sample < Saturated) {
            scaled = std::min<int>(RoundHalfAway(sample * factor), std::numeric_limits<int16_t>::max());
        }
        to[i] = int16_t(scaled);
    }
}

// --- Readouts

CConvPulrec::Readout CConvPulrec::FormatReadouts(int kind) const {
    if (kind < 0) {
        kind = GetIntValue(MeasValue);
    }
    if (kind <= NoReadout || kind >= ReadoutChoices) {
        return {};
    }
    const bool isAmplitude = Kinds[kind].quantity >= Quantity::Level;
    for (int gate = 0; gate < 2; ++gate) {
        if (ReadoutNeedsGate(kind, gate) && !m_results[size_t(gate)].inRange) {
            return {-1, isAmplitude ? TooHigh : LangText(BelowThreshold)};
        }
    }
    return isAmplitude ? FormatAmplitude(kind) : FormatPosition(kind);
}

CConvPulrec::Readout CConvPulrec::FormatPosition(int kind) const {
    // Modes that look at tops fall back to the flank where the top is cut off.
    const auto echoOf = [this](int gate) {
        const GateEvaluation& result = m_results[size_t(gate)];
        const int mode = GetIntValue(MeasMode);
        const EchoPoint& top = mode == MeasureTop ? result.maximum : result.firstPeak;
        const bool isTop = mode == MeasureTop || mode == MeasureTopFirst;
        return isTop && std::abs(top.amplitude) < HighestShown ? top : result.crossing;
    };
    const auto [quantity, gate] = Kinds[kind];
    const bool isDifference = gate == 2;
    const EchoPoint echo = echoOf(gate == 1 ? 1 : 0);
    const EchoPoint second = isDifference ? echoOf(1) : echo;
    if (!echo.Exists() || !second.Exists()) {
        return {-1, LangText(BelowThreshold)};
    }

    const TraceAxis axis = GetAxis();
    const auto valueOf = [&, quantity = quantity](const EchoPoint& at) {
        const float path = isDifference ? axis.PathAt(at.position) : std::max(axis.PathAt(at.position), 0.0F);
        switch (quantity) {
            case Quantity::Time:
                return path / axis.GetSpeed();
            case Quantity::Depth:
                return GetDepth(path);
            case Quantity::Distance:
                return GetSurfaceDistance(path);
            default:
                return path;
        }
    };
    const float value = isDifference ? valueOf(second) - valueOf(echo) : valueOf(echo);
    if (quantity == Quantity::Time) {
        return {value, FormatNumber("%4.2f ", double(value)) + LangText(Microseconds)};
    }
    constexpr float FinerBelow = 20;  // mm
    const int decimals = m_inch ? 3 : GetRange() < FinerBelow ? 2 : 1;
    return {value, FormatNumber(double(value), decimals) + ' ' + LangText(m_inch ? Inches : Mm)};
}

CConvPulrec::Readout CConvPulrec::FormatAmplitude(int kind) const {
    const auto topOf = [this](int gate) {
        const GateEvaluation& result = m_results[size_t(gate)];
        return GetIntValue(MeasMode) >= MeasureFlankFirst ? result.firstPeak : result.maximum;
    };
    const auto [quantity, gate] = Kinds[kind];
    const EchoPoint first = topOf(gate == 1 ? 1 : 0);
    const EchoPoint echo = gate == 2 ? topOf(1) : first;
    if (!first.Exists() || !echo.Exists()) {
        return {-1, LangText(BelowThreshold)};
    }
    const float height = std::abs(echo.amplitude);
    if (height >= HighestShown || std::abs(first.amplitude) >= HighestShown) {
        return {1000, TooHigh};
    }
    if (quantity == Quantity::Height) {
        return {height * 100, FormatNumber("%3.1f%%", double(height) * 100)};
    }

    float reference = std::abs(float(m_gates[size_t(gate == 1)].level)) / 100;
    if (gate == 2) {
        reference = std::abs(first.amplitude);
    } else if (quantity == Quantity::Curve) {
        const int column =
            std::clamp(RoundHalfAway(double(echo.position) * (DacWindow::Columns - 1)), 0, DacWindow::Columns - 1);
        reference = float(m_dacCurve[size_t(column)]) / FullHeight;
    }
    if (height <= 0 || reference <= 0) {
        return {-1, LangText(BelowThreshold)};
    }
    const float dB = 20 * std::log10(height / reference);
    return {dB, FormatNumber("%3.1f ", double(dB)) + LangText(Decibel)};
}
