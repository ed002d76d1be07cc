#include "screens/StarterTofd.h"

#include <numbers>

#include "base/InstrumentInfo.h"
#include "base/LDBReader.h"
#include "link/Tofd.h"
#include "setup/ScanSetup.h"
#include "tofd/TofdTexts.h"

namespace {

// Millimetres and microseconds.
constexpr double Velocity = 5.89;
constexpr double CrossingDepth = 2. / 3;  // of the thickness
constexpr int Aperture = 6;               // so few that the beam reaches from the surface to the back wall
constexpr double BeforeLateralWave = 0.8, BehindBackWall = 1.2;
constexpr double Tick = 0.01;  // of the instrument's raw samples
constexpr float Gain = 24;     // dB; the back wall of the thinnest plate stays below full scale

// A wave's way from a point of the wedge to the crossing; `entry` lies behind the wedge's front.
struct Way {
    double entry, time;
};

class Flight {
 public:
    explicit Flight(const ScanSetup& scan)
        : toCentre(scan.GetGeometry()->GetProbeToCentre() * scan.GetUnitLength()),
          thickness(scan.GetFocalLaw()->GetThickness() * scan.GetUnitLength()),
          m_wedgeVelocity(scan.GetProbe()->GetWedgeVel() * scan.GetUnitLength() / 1000) {}

    double TimeInSteel(double entry, double depth) const { return std::hypot(toCentre + entry, depth) / Velocity; }

    Way FindQuickest(double x, double z) const {
        const auto timeBy = [&](double entry) {
            return std::hypot(x - entry, z) / m_wedgeVelocity + TimeInSteel(entry, CrossingDepth * thickness);
        };
        double front = 0, back = x;
        while (back - front > 1e-4) {
            const double third = (back - front) / 3;
            timeBy(front + third) < timeBy(back - third) ? back -= third : front += third;
        }
        return {front, timeBy(front)};
    }

    const double toCentre, thickness;

 private:
    const double m_wedgeVelocity;
};

double RoundTo(double value, double step) {
    return std::round(value / step) * step;
}

// Results keep the numbers only as these texts show them.
void Describe(CTofd& tofd, const ScanSetup& scan, int firstElement, double degrees) {
    const auto line = [](Text label, const QString& value) -> QString { return LangText(label) + u'=' + value; };
    const Text length = scan.IsMetric() ? Text::Millimetres : Text::Inches;
    const Text speed = scan.IsMetric() ? Text::MetresPerSecond : Text::InchesPerMillisecond;
    auto& texts = tofd.texts;
    texts[CTofd::ProbeDelayText] = line(Text::ProbeDelay, FormatQuantity(tofd.probeDelay, 2, Text::Microseconds));
    texts[CTofd::DisplayDelayText] = line(Text::DisplayDelay, FormatQuantity(tofd.displayDelay, 2, Text::Microseconds));
    texts[CTofd::GainText] = line(Text::Gain, FormatQuantity(tofd.gain, 1, Text::Decibel));
    texts[CTofd::USVelocityText] = line(Text::UsVelocity, FormatQuantity(tofd.velocity, 2, speed));
    texts[CTofd::RangeText] = line(Text::Range, FormatQuantity(tofd.range, scan.IsMetric() ? 2 : 4, length));
    texts[CTofd::PulseWidthText] = scan.GetPulrec()->GetItem(CPulrec::PulseWidth)->GetNameValueText();
    texts[CTofd::FilterText] = line(Text::Filter, LangText(Text::Off));
    texts[CTofd::UnitText] = LangText(length);
    texts[CTofd::EmitStartText] = texts[CTofd::RcvStartText] = line(Text::Start, QString::number(firstElement + 1));
    texts[CTofd::EmitApertureText] = texts[CTofd::RcvApertureText] = line(Text::Aperture, QString::number(Aperture));
    texts[CTofd::EmitIncidenceText] = texts[CTofd::RcvIncidenceText] =
        line(Text::IncidenceAngle, QString::number(degrees, 'f', 1) + u'°');
}

}  // namespace

std::unique_ptr<CTofd> MakeStarterTofd(const ScanSetup& scan) {
    const CProbeInc& probe = *scan.GetProbe();
    const Flight flight(scan);
    const int first = probe.GetNumOfElem() - Aperture;  // the foremost ones: a short Base resolves depths better
    std::vector<Way> ways;
    for (int element = first; element < first + Aperture; ++element)
        ways.push_back(flight.FindQuickest(probe.GetElementX(element), probe.GetElementZ(element)));
    const double longest = std::ranges::max(ways, {}, &Way::time).time;
    std::array<float, 64> delays;
    delays.fill(-1);
    std::ranges::transform(ways, delays.begin() + first, [=](const Way& way) { return float(longest - way.time); });

    const double entry = (ways.front().entry + ways.back().entry) / 2, crossing = CrossingDepth * flight.thickness;
    const auto travel = [&](double depth) { return 2 * flight.TimeInSteel(entry, depth); };
    const double probeDelay = RoundTo(2 * longest + probe.GetProtectorDelay() - travel(crossing), Tick);
    const int start = int((probeDelay + travel(0) - BeforeLateralWave) / Tick);
    const int window = int((travel(flight.thickness) - travel(0) + BeforeLateralWave + BehindBackWall) / Tick);
    const BeamSampling sampling = BeamSampling::ForWindow(std::max(window, CTofd::MostSamples), start);

    BEAM_RECORD beam;
    beam.SetElements(delays,
                     InstrumentInfo::Get().elementGroups ? BEAM_RECORD::CrossedGroups : BEAM_RECORD::SwappedGroups,
                     delays, BEAM_RECORD::StraightGroups, scan.GetPulrec()->GetValue(CPulrec::PulseWidth));
    beam.SetSampling(sampling);
    beam.SetGain(Gain);
    beam.bytes[BEAM_RECORD::GainStage] |= BEAM_RECORD::TofdPairBit;

    auto tofd = std::make_unique<CTofd>();
    const double unit = scan.GetUnitLength();
    const double firstToLast = std::max(window, CTofd::MostSamples) * Tick * (sampling.samples - 1) / sampling.samples;
    tofd->SetBeamRecord(beam);
    tofd->SetSampleCount(sampling.samples);
    tofd->lastAScan.resize(size_t(sampling.samples));
    tofd->base = float(2 * (flight.toCentre + entry) / unit);
    tofd->displayDelay = float(start * Tick);
    tofd->range = float(Velocity * firstToLast / 2 / unit);
    tofd->probeDelay = float(probeDelay);
    tofd->velocity = float(Velocity * 1000 / unit);
    tofd->gain = Gain;
    tofd->flag = 1;
    Describe(*tofd, scan, first, std::atan2(flight.toCentre + entry, crossing) * 180 / std::numbers::pi);
    return tofd;
}
