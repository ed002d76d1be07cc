#include "screens/StarterTofd.h"

#include <complex>
#include <numbers>

#include "base/InstrumentInfo.h"
#include "base/LDBReader.h"
#include "link/Tofd.h"
#include "setup/ScanSetup.h"
#include "tofd/TofdTexts.h"

namespace {

// Millimetres and microseconds.
constexpr double Velocity = 5.89;
constexpr double CrossingDepth = 2. / 3;                        // of the thickness
constexpr double UpperTrueDepth = 0.42, LowerTrueDepth = 0.88;  // of it: the tips that Calibrate takes
constexpr int Aperture = 6;  // so few that the beam reaches from the surface to the back wall
constexpr double BeforeLateralWave = 0.8, BehindBackWall = 1.2;
constexpr double Tick = 0.01;  // of the instrument's raw samples
constexpr float Gain = 24;     // dB; the back wall of the thinnest plate stays below full scale

// In the weld's section: from the centre line towards one's own probe, and down from the West surface on that line.
using Place = std::complex<double>;

// The surface on which one probe stands.
class Seat {
 public:
    Seat(const ScanSetup& scan, double westThickness)
        : m_toCentre(scan.GetGeometry()->GetProbeToCentre() * scan.GetUnitLength()),
          m_depth(westThickness - scan.GetFocalLaw()->GetThickness() * scan.GetUnitLength()) {
        if (const auto diameter = scan.GetFocalLaw()->GetDiameter()) m_radius = *diameter * scan.GetUnitLength() / 2;
    }

    Place At(double behindFront) const {
        const double along = m_toCentre + behindFront;
        return m_radius ? Place(0, *m_radius) * (1. - std::polar(1., along / *m_radius)) : Place(along, m_depth);
    }
    // The direction of the chord from one place to another.
    Place Along(double from, double to) const { return std::polar(1., std::arg(At(to) - At(from))); }

 private:
    double m_toCentre, m_depth;
    std::optional<double> m_radius;
};

// One probe's half of the beam.
struct HalfBeam {
    std::array<float, 64> delays;
    int firstElement;
    Place entry;
    double wedgeTime, degrees;
};

// A wave's way from an element to the crossing; `entry` lies behind the wedge's front.
struct Way {
    double entry, time;
};

Way FindQuickest(const Seat& seat, Place element, double wedgeVelocity, Place crossing, double sole) {
    const auto timeBy = [&](double entry) {
        return std::abs(element - seat.At(entry)) / wedgeVelocity + std::abs(crossing - seat.At(entry)) / Velocity;
    };
    double front = 0, back = sole;
    while (back - front > 1e-4) {
        const double third = (back - front) / 3;
        timeBy(front + third) < timeBy(back - third) ? back -= third : front += third;
    }
    return {front, timeBy(front)};
}

HalfBeam Aim(const ScanSetup& scan, double westThickness) {
    const CProbeInc& probe = *scan.GetProbe();
    const Seat seat(scan, westThickness);
    const Place crossing(0, CrossingDepth * westThickness);
    const double sole = probe.GetW2() * scan.GetUnitLength();
    const double wedgeVelocity = probe.GetWedgeVel() * scan.GetUnitLength() / 1000;
    const int first = probe.GetNumOfElem() - Aperture;  // the foremost ones: a short Base resolves depths better
    std::vector<Way> ways;
    for (int element = first; element < first + Aperture; ++element) {
        const Place inWedge(probe.GetElementX(element), -probe.GetElementZ(element));
        ways.push_back(FindQuickest(seat, seat.At(0) + seat.Along(0, sole) * inWedge, wedgeVelocity, crossing, sole));
    }
    const double longest = std::ranges::max(ways, {}, &Way::time).time;
    std::array<float, 64> delays;
    delays.fill(-1);
    std::ranges::transform(ways, delays.begin() + first, [=](const Way& way) { return float(longest - way.time); });

    const double entry = (ways.front().entry + ways.back().entry) / 2;
    const Place ray = (crossing - seat.At(entry)) / seat.Along(entry - 1, entry + 1);
    return {delays, first, seat.At(entry), longest - std::abs(ray) / Velocity + probe.GetProtectorDelay() / 2,
            std::atan2(-ray.real(), ray.imag()) * 180 / std::numbers::pi};
}

// Times count from the pulse.
struct ProbePair {
    HalfBeam west, east;

    double TimeOfPath(double inSteel) const { return west.wedgeTime + inSteel / Velocity + east.wedgeTime; }
    double LateralTime() const { return TimeOfPath(std::abs(west.entry + std::conj(east.entry))); }
    double TimeOfTip(double depth) const {
        return TimeOfPath(std::abs(west.entry - Place(0, depth)) + std::abs(east.entry - Place(0, depth)));
    }
};

struct Calibration {
    double base, probeDelay;
};

// The analysis takes every part for a plate, and so would count depths from the straight line between the probes: on a
// pipe that runs below the surface, on a joint above it. These are the values with which it reads two tips at their
// true depths, as after a calibration on two notches. On a plate they are the real ones.
Calibration Calibrate(const ProbePair& pair, double upper, double lower) {
    const double longer = Velocity * (pair.TimeOfTip(lower) - pair.TimeOfTip(upper)) / 2;
    const double toUpper = ((lower * lower - upper * upper) / longer - longer) / 2;
    return {2 * std::sqrt(toUpper * toUpper - upper * upper), pair.TimeOfTip(upper) - 2 * toUpper / Velocity};
}

double RoundTo(double value, double step) {
    return std::round(value / step) * step;
}

// Results keep the numbers only as these texts show them.
void Describe(CTofd& tofd, const ScanSetup& scan, const ProbePair& pair) {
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
    const auto describeHalf = [&](const HalfBeam& half, CTofd::Text start, CTofd::Text aperture,
                                  CTofd::Text incidence) {
        texts[start] = line(Text::Start, QString::number(half.firstElement + 1));
        texts[aperture] = line(Text::Aperture, QString::number(Aperture));
        texts[incidence] = line(Text::IncidenceAngle, QString::number(half.degrees, 'f', 1) + u'°');
    };
    describeHalf(pair.west, CTofd::EmitStartText, CTofd::EmitApertureText, CTofd::EmitIncidenceText);
    describeHalf(pair.east, CTofd::RcvStartText, CTofd::RcvApertureText, CTofd::RcvIncidenceText);
}

}  // namespace

std::unique_ptr<CTofd> MakeStarterTofd(const ScanSetup& west, const ScanSetup& east) {
    const double unit = west.GetUnitLength(), thickness = west.GetFocalLaw()->GetThickness() * unit;
    const ProbePair pair{Aim(west, thickness), Aim(east, thickness)};
    const int start = int((pair.LateralTime() - BeforeLateralWave) / Tick);
    const int window = std::max(int((pair.TimeOfTip(thickness) + BehindBackWall) / Tick) - start, CTofd::MostSamples);
    const BeamSampling sampling = BeamSampling::ForWindow(window, start);

    BEAM_RECORD beam;
    beam.SetElements(pair.west.delays,
                     InstrumentInfo::Get().elementGroups ? BEAM_RECORD::CrossedGroups : BEAM_RECORD::SwappedGroups,
                     pair.east.delays, BEAM_RECORD::StraightGroups, west.GetPulrec()->GetValue(CPulrec::PulseWidth));
    beam.SetSampling(sampling);
    beam.SetGain(Gain);
    beam.bytes[BEAM_RECORD::GainStage] |= BEAM_RECORD::TofdPairBit;

    auto tofd = std::make_unique<CTofd>();
    const Calibration calibration = Calibrate(pair, UpperTrueDepth * thickness, LowerTrueDepth * thickness);
    const double firstToLast = window * Tick * (sampling.samples - 1) / sampling.samples;
    tofd->SetBeamRecord(beam);
    tofd->SetSampleCount(sampling.samples);
    tofd->lastAScan.resize(size_t(sampling.samples));
    tofd->base = float(calibration.base / unit);
    tofd->displayDelay = float(start * Tick);
    tofd->range = float(Velocity * firstToLast / 2 / unit);
    tofd->probeDelay = float(RoundTo(calibration.probeDelay, Tick));
    tofd->velocity = float(Velocity * 1000 / unit);
    tofd->gain = Gain;
    tofd->flag = 1;
    Describe(*tofd, west, pair);
    return tofd;
}
