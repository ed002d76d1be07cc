#include "beam/PartContour.h"

#include <algorithm>
#include <cmath>

#include "beam/PlaneGeometry.h"

namespace {

constexpr double kShortest = 0.001;  // shorter lines have no direction
constexpr double kFlatCap = 0.01;
constexpr double kMinRadius = 0.01;

// A closed segment of the outline.
void AddFace(CGeoContour& contour, PlanePoint a, PlanePoint b, PartSurface surface) {
    if (std::hypot(a.x - b.x, a.y - b.y) < kShortest) return;
    contour.AddLine2D(a.x, a.y, true, b.x, b.y, true, surface);
}

// A level surface that begins at a corner and has no other end; way is 1 or -1.
void AddSurfaceFrom(CGeoContour& contour, PlanePoint corner, int way) {
    contour.AddLine2D(corner.x, corner.y, true, corner.x + way, corner.y, false, kWall);
}

void AddEndlessSurface(CGeoContour& contour, double y) {
    contour.AddLine2D(0, y, false, 1, y, false, kWall);
}

// An arc about the pipe's centre; angles run clockwise from its top.
class PipeArcs {
 public:
    PipeArcs(CGeoContour& contour, double outerRadius)
        : m_contour(contour), m_centre{0, static_cast<float>(-outerRadius), 0} {}

    void Add(double radius, double from, double to, PartSurface surface) {
        radius = std::max(radius, kMinRadius);
        if ((to - from) * radius < kShortest) return;
        m_contour.AddArc(m_centre, radius, Point(radius, from), Point(radius, to), surface, to - from > kPi);
    }
    void AddCircle(double radius, PartSurface surface) {
        m_contour.AddCircle(m_centre, std::max(radius, kMinRadius), surface);
    }

 private:
    Vector3D Point(double radius, double angle) const {
        return {static_cast<float>(radius * std::sin(angle)), static_cast<float>(m_centre.y + radius * std::cos(angle)),
                0};
    }

    CGeoContour& m_contour;
    Vector3D m_centre;
};

// Cap or root: the side away from the probe is the only one that a beam can meet from within.
void AddReinforcement(CGeoContour& contour, double nearX, double farX, double surfaceY, double crownY) {
    AddFace(contour, {nearX, crownY}, {farX, crownY}, kWeldSurface);
    AddFace(contour, {farX, crownY}, {farX, surfaceY}, kWeldSurface);
}

}  // namespace

void AddPlate(CGeoContour& contour, double thickness) {
    AddEndlessSurface(contour, 0);
    AddEndlessSurface(contour, -thickness);
}

void AddPlateWithWeld(CGeoContour& contour, double thickness, const SymmetricWeld& weld) {
    if (weld.capOffset > 0) {
        const double nearX = -weld.probePos;
        const double farX = nearX - weld.capWidth;
        AddSurfaceFrom(contour, {nearX, 0}, 1);
        AddReinforcement(contour, nearX, farX, 0, weld.capOffset);
        AddSurfaceFrom(contour, {farX, 0}, -1);
    } else {
        AddEndlessSurface(contour, 0);
    }
    if (weld.rootOffset > 0) {
        const double nearX = -weld.probePos - (weld.capWidth - weld.rootWidth) / 2;
        const double farX = nearX - weld.rootWidth;
        AddSurfaceFrom(contour, {nearX, -thickness}, 1);
        AddReinforcement(contour, nearX, farX, -thickness, -thickness - weld.rootOffset);
        AddSurfaceFrom(contour, {farX, -thickness}, -1);
    } else {
        AddEndlessSurface(contour, -thickness);
    }
}

void AddAsymmetricJoint(CGeoContour& contour, const AsymmetricWeld& weld) {
    // Drawn from the probe's plate to the other one.
    const AsymmetricWeld::Side& near = weld.probeOnEast ? weld.east : weld.west;
    const AsymmetricWeld::Side& far = weld.probeOnEast ? weld.west : weld.east;
    const int out = weld.probeOnEast ? 1 : -1;
    const double nearTop = weld.probeOnEast ? -weld.highLow : 0;
    const double farTop = weld.probeOnEast ? 0 : -weld.highLow;

    const PlanePoint nearCap{out * near.capWidth, nearTop};
    const PlanePoint farCap{-out * far.capWidth, farTop};
    AddSurfaceFrom(contour, nearCap, out);
    if (std::abs(near.capOffset) < kFlatCap && std::abs(far.capOffset) < kFlatCap &&
        std::abs(weld.highLow) < kFlatCap) {
        AddFace(contour, nearCap, {farCap.x, nearCap.y}, kWall);
    } else {
        const PlanePoint nearCrown{nearCap.x, nearTop + near.capOffset};
        const PlanePoint farCrown{farCap.x, farTop + far.capOffset};
        AddFace(contour, nearCap, nearCrown, kWeldSurface);
        AddFace(contour, nearCrown, farCrown, kWeldSurface);
        AddFace(contour, farCrown, farCap, kWeldSurface);
    }
    AddSurfaceFrom(contour, farCap, -out);

    const PlanePoint nearRoot{out * near.rootWidth, nearTop - near.thickness};
    const PlanePoint farRoot{-out * far.rootWidth, farTop - far.thickness};
    const PlanePoint nearBottom{nearRoot.x, nearRoot.y - near.rootOffset};
    const PlanePoint farBottom{farRoot.x, farRoot.y - far.rootOffset};
    AddSurfaceFrom(contour, nearRoot, out);
    AddFace(contour, nearRoot, nearBottom, kWeldSurface);
    AddFace(contour, nearBottom, farBottom, std::abs(nearBottom.y - farBottom.y) < kShortest ? kWall : kWeldSurface);
    AddFace(contour, farBottom, farRoot, kWeldSurface);
    AddSurfaceFrom(contour, farRoot, -out);
}

void AddPipeWithWeld(CGeoContour& contour, const PipePart& part, const SymmetricWeld& weld, double wedgeLength,
                     int legs) {
    const double outer = part.radius;
    const double bore = std::max(part.radius - part.thickness, kMinRadius);
    const PipeCorners corners = ComputePipeCorners(part, weld);
    const auto face = [&](const PlanePoint& a, const PlanePoint& b) { AddFace(contour, a, b, kWeldSurface); };
    PipeArcs arcs(contour, outer);

    const double cap = std::min(weld.capWidth / 2 / outer, kPi);
    const double leaves = weld.capOffset > 0 ? 2 * kPi - cap : 2 * kPi + cap;
    if (legs == 3) {
        const double wedgeEnd = cap + weld.probePos / outer + 2 * std::asin(std::min(1.0, wedgeLength / 2 / outer));
        arcs.Add(outer, cap, wedgeEnd, kEntrySurface);
        arcs.Add(outer, wedgeEnd, leaves, kOuterSurface);
    } else if (weld.capOffset > 0) {
        arcs.Add(outer, cap, leaves, kOuterSurface);
    } else {
        arcs.AddCircle(outer, kOuterSurface);
    }
    if (weld.capOffset > 0) {
        arcs.Add(outer + weld.capOffset, -cap, cap, kWeldSurface);
        face(corners.capTop[1], corners.cap[1]);
    }

    const double root = std::min(weld.rootWidth / 2 / bore, kPi);
    if (weld.rootOffset > 0) {
        arcs.Add(bore, root, 2 * kPi - root, kWall);
        arcs.Add(bore - weld.rootOffset, -root, root, kWeldSurface);
        face(corners.rootBottom[1], corners.root[1]);
    } else {
        arcs.AddCircle(bore, kWall);
    }
}

RayPath TraceBeam(CGeoContour& contour, const Vector3D& centre, const Vector3D& entry, double direction, int legs) {
    RayPath path;
    path.points = {centre, entry};
    for (int leg = 1; leg <= legs; ++leg) {
        Vector3D hit;
        const int surface = contour.TraceRay(leg, path.points.back(), direction, hit);
        if (surface == CGeoContour::kNoHit || (surface == kEntrySurface && leg != legs - 1)) break;
        path.points.push_back(hit);
        if (surface == kWeldSurface || surface == kOuterSurface) break;
    }
    path.legLengths.assign(path.points.size(), 0);
    for (size_t i = 2; i < path.points.size(); ++i) {
        path.legLengths[i] = PointDistance(path.points[i - 1], path.points[i]);
        path.total += path.legLengths[i];
    }
    return path;
}
