// Outlines of the inspected parts as contours, and the way of a beam's axis through them. The focal laws draw with
// these what the views show and what the measurements follow. Lengths in mm.
#pragma once

#include <vector>

#include "beam/BeamSolver.h"
#include "beam/GeoContour.h"

// Groups of the outlines' segments: what a beam does there.
enum PartSurface : int {
    WallSurface = 0,   // is reflected
    WeldSurface = 1,   // ends on the weld's cap or root
    OuterSurface = 2,  // ends where it leaves the pipe
    // A pipe's surface between probe and weld: is reflected before the last leg, can't be reached on others.
    EntrySurface = 4
};

struct AsymmetricWeld {
    struct Side {
        double thickness = 0;
        double capWidth = 0;  // from the weld's centre line
        double rootWidth = 0;
        double capOffset = 0;
        double rootOffset = 0;
    };
    Side west, east;     // west lies at negative x
    double highLow = 0;  // the east plate's surface lies that much lower
    bool probeOnEast = false;
};

// Probe frame: surface at y = 0, back wall at -thickness, the weld at negative x.
void AddPlate(CGeoContour& contour, double thickness);
void AddPlateWithWeld(CGeoContour& contour, double thickness, const SymmetricWeld& weld);

// Weld frame: centre line at x = 0, the west plate's surface at y = 0.
void AddAsymmetricJoint(CGeoContour& contour, const AsymmetricWeld& weld);

// Pipe frame, see PipeCorners.
void AddPipeWithWeld(CGeoContour& contour, const PipePart& part, const SymmetricWeld& weld, double wedgeLength,
                     int legs);

// A beam's axis: aperture centre, entry point, reflections, end. Length i is the distance from point i - 1 to point i,
// from 2 on; the total counts the part only.
struct RayPath {
    std::vector<Vector3D> points;
    std::vector<float> legLengths;
    float total = 0;
};

RayPath TraceBeam(CGeoContour& contour, const Vector3D& centre, const Vector3D& entry, double direction, int legs);
