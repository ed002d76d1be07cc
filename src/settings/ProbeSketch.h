// What the pictures of one probe and of a pair are drawn with: a scale, wedges, lines. Points are millimetres, y grows
// upwards. Made for the time of one picture.
#pragma once

#include <QTransform>
#include <vector>

#include "platform/Surface.h"
#include "setup/ScanSetup.h"
#include "ui/ViewTransformer.h"

// A probe in its own frame: the origin is the front corner of its sole, x runs to the back.
struct Wedge {
    Wedge(const ScanSetup& setup, TofdProbe which);

    double h1, h2, w1, w2, markU;
    QPointF firstElement, lastElement;
    QString firstNumber, lastNumber;
};

class ProbeSketch {
 public:
    static constexpr double Margin = 5;  // mm on each side
    static constexpr Pen Outline{Rgb(0, 0, 0), 2};
    static constexpr Pen Ray{Rgb(128, 128, 128)};
    static constexpr ColorRef White = Rgb(255, 255, 255);

    // `content` lies in the middle, as large as it fits, but `drop` pixels lower: the numbers stand above it.
    ProbeSketch(Surface& surface, QSizeF content, QPointF topLeft, int drop, bool mirrored = false);

    QPoint At(QPointF point) const;

    void Lines(const std::vector<QPointF>& points, const Pen& pen = Outline);
    void LinesAcross(const std::vector<QPointF>& points);  // runs on level to the left and the right edge
    void Disc(QPointF centre, double radius, const Pen* outline = &Outline);  // hides what lies inside
    void Arc(QPointF centre, double radius, QPointF from, QPointF to);        // counter-clockwise
    void MarkRayEnd(QPointF point);

    // `place` brings the wedge's frame into the picture's. Body and marks are drawn apart: the part comes in between.
    void DrawBody(const Wedge& wedge, const QTransform& place = {});
    void DrawMarks(const Wedge& wedge, const QTransform& place = {}, std::optional<double> tilt = {});  // radians

 private:
    QRect CircleBox(QPointF centre, double radius) const;
    std::vector<QPoint> Pixels(const std::vector<QPointF>& points) const;

    Surface& m_surface;
    CViewTransformer m_view;
};

inline QPointF InPlane(const Vector3D& point) {
    return {point.x, point.y};
}

// For DrawProbePicture. False: the values allow no picture.
bool DrawTofdPair(Surface& to, const ScanSetup& setup);
