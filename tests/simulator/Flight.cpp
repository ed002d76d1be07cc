#include "Flight.h"

#include <algorithm>
#include <numbers>

namespace sim {

namespace {

// Half the angle at a pipe's axis between the two ends of the wedge, whose hollow sole lies on the pipe.
double GetHalfSoleAngle(const Probe& probe, double radius) {
    return std::asin(std::min(1.0, probe.length / 2 / radius));
}

}  // namespace

// The weld's cap is no mirror: a third leg must begin before it.
Flight::Way Flight::Find(double element, Point to, int legs, double velocity) const {
    const double ahead = m_probe.distance + (m_side == West ? to.across : -to.across);
    const double depth = to.depth - m_part.GetSurfaceDepth(m_side);
    const auto enteringAt = [&](double entry) {
        const double along = std::abs(entry + ahead);
        const Path path = !m_part.radius ? CrossPlate(along, depth, legs)
                          : legs == 1    ? CrossPipeDirectly(along, depth)
                                         : CrossPipe(along, depth, legs);
        const bool scattered = legs == 3 && ahead - path.lastLeg > m_probe.distance - m_part.GetCapWidth() / 2;
        return Way{CrossWedge(element, entry) + path.length / velocity, path.length, path.open && !scattered};
    };
    const double sole = m_part.radius ? 2 * *m_part.radius * GetHalfSoleAngle(m_probe, *m_part.radius) : m_probe.length;
    Way way = enteringAt(FindLowest(0, sole, [&](double entry) { return enteringAt(entry).time; }));
    way.open = way.open && depth <= m_part.thickness[m_side];
    return way;
}

double Flight::CrossWedge(double element, double entry) const {
    double x = entry, y = 0;
    if (const auto radius = m_part.radius) {
        const double half = GetHalfSoleAngle(m_probe, *radius), angle = entry / *radius - half;
        x = m_probe.length / 2 + *radius * std::sin(angle);
        y = *radius * (std::cos(angle) - std::cos(half));
    }
    const double slope = m_probe.angle * std::numbers::pi / 180, onFace = m_probe.offset + element * m_probe.pitch;
    const double length =
        std::hypot(m_probe.length - onFace * std::cos(slope) - x, m_probe.height + onFace * std::sin(slope) - y);
    return length * 1000 / m_probe.velocity + m_probe.delay / 2;
}

// To the point's mirror image. What lies above the probe's surface, in a thicker plate, is reached from below only.
Flight::Path Flight::CrossPlate(double along, double depth, int legs) const {
    const double wall = m_part.thickness[m_side];
    const bool rising = legs % 2 == 0;
    const double last = rising ? wall - depth : depth, down = (legs - 1) * wall + last;
    return {std::hypot(along, down), rising || depth >= 0, down > 0 ? along * last / down : along};
}

Flight::Path Flight::CrossPipeDirectly(double along, double depth) const {
    const double outer = *m_part.radius, bore = outer - m_part.thickness[m_side], end = outer - depth;
    const double angle = along / outer;
    const double inSight = std::acos(bore / outer) + std::acos(std::min(1.0, bore / end));
    return {std::hypot(end * std::sin(angle), outer - end * std::cos(angle)), depth >= 0 && angle <= inSight};
}

// All legs of a ray would pass the axis at the same distance: the one is sought at which they reach round to the point.
Flight::Path Flight::CrossPipe(double along, double depth, int legs) const {
    const double outer = *m_part.radius, bore = outer - m_part.thickness[m_side], end = std::max(bore, outer - depth);
    const auto overLast = [&](const auto& upTo) {
        return legs % 2 == 0 ? upTo(end) - upTo(bore) : upTo(outer) - upTo(end);
    };
    const auto overLegs = [&](const auto& upTo) { return (legs - 1) * (upTo(outer) - upTo(bore)) + overLast(upTo); };
    const auto angleFor = [&](double pass) {
        return overLegs([=](double radius) { return std::acos(pass / radius); });
    };
    double near = 0, far = bore;
    while (far - near > 1e-5) {
        const double pass = (near + far) / 2;
        (angleFor(pass) < along / outer ? near : far) = pass;
    }
    const double length = overLegs([=](double radius) { return std::sqrt(radius * radius - near * near); });
    // In the bore's shadow the rest of the way goes round it, so that the time has no step there.
    return {length + near * (along / outer - angleFor(near)), depth >= 0 && far < bore,
            outer * overLast([=](double radius) { return std::acos(near / radius); })};
}

}  // namespace sim
