// Each kind of weld with the beams of a sector, as the set-up computes them: the beams must enter under the wedge and
// meet the weld. The pictures stay in the tests' kept folder, for people to look at.
#include <QImage>
#include <QPainter>

#include "TestSetup.h"
#include "beam/BeamSolver.h"
#include "beam/ComputeShot.h"
#include "beam/GeoContour.h"
#include "beam/PlaneGeometry.h"
#include "setup/ProbeInc.h"
#include "setup/RaysManager.h"
#include "tests/support/TestHome.h"

namespace {

struct Scene {
    const char* name;
    int kind;
    float probePos;
    float skip;
    int probePlace = 0;
    float highLow = 0;
    float eastThickness = 30;
    float offsets = 3;
    float diameter = 400;
};

// Fits millimetres, y up, into a picture.
class Canvas {
 public:
    explicit Canvas(const QRectF& area)
        : m_image(1200, static_cast<int>(1200 * area.height() / area.width()), QImage::Format_RGB32),
          m_area(area),
          m_scale(1200 / area.width()) {
        m_image.fill(Qt::white);
        m_painter.begin(&m_image);
        m_painter.setRenderHint(QPainter::Antialiasing);
    }
    QPointF Map(double x, double y) const { return {(x - m_area.left()) * m_scale, (m_area.bottom() - y) * m_scale}; }
    QPointF Map(const Vector3D& p) const { return Map(p.x, p.y); }
    void Line(std::span<const Vector3D> points, const QColor& color, double width = 1) {
        m_painter.setPen(QPen(color, width));
        for (size_t i = 1; i < points.size(); ++i) m_painter.drawLine(Map(points[i - 1]), Map(points[i]));
    }
    void Dot(const Vector3D& p, const QColor& color, double size = 2) {
        m_painter.setPen(QPen(color, size, Qt::SolidLine, Qt::RoundCap));
        m_painter.drawPoint(Map(p));
    }
    bool Save(const QString& path) {
        m_painter.end();
        return m_image.save(path);
    }

 private:
    QImage m_image;
    QPainter m_painter;
    QRectF m_area;
    double m_scale;
};

// What rays can meet of the part, found by sending them out from points within it.
void DrawContour(Canvas& canvas, CBaseFocalLaw2D& law, std::span<const Vector3D> within) {
    const QColor colors[] = {Qt::black, Qt::red, Qt::darkGreen, Qt::gray, Qt::darkCyan};
    CGeoContour contour;
    law.BuildPartContour(contour);
    for (const Vector3D& from : within) {
        for (int i = 0; i < 1440; ++i) {
            double direction = i * Pi / 720;
            Vector3D hit;
            const int surface = contour.TraceRay(0, from, direction, hit);
            if (surface >= 0) canvas.Dot(hit, colors[surface % 5], 3);
        }
    }
}

// Takes points of the probe's frame to the frame that the set-up's rays lie in.
Vector3D Place(const ScanSetup& setup, double x, double y) {
    const CGeometryColl& g = *setup.GetGeometry();
    const auto point = [](double px, double py) { return Vector3D{float(px), float(py), 0}; };
    if (setup.IsCuKind()) {
        const PipePlacement place(setup.GetFocalLaw()->GetDiameter().value_or(0) / 2, setup.GetProbe()->GetW2(),
                                  {g.GetProbePos(), *g.Get(WeldValue::Width), 0, 0, 0});
        const PlanePoint p = place({x, y});
        return point(p.x, p.y);
    }
    if (!setup.IsMavronAsym()) return point(x, y);
    if (g.GetProbePlate() == Plate::East)
        return point(x + g.GetProbePos() + *g.Get(WeldValue::CapWidth, Plate::East), y - *g.Get(WeldValue::HighLow));
    return point(-x - g.GetProbePos() - *g.Get(WeldValue::CapWidth, Plate::West), y);
}

void SetPart(const ScanSetup& setup, const Scene& scene) {
    CBaseFocalLaw2D& law = *setup.GetFocalLaw();
    CGeometryColl& g = *setup.GetGeometry();
    law.StoreDiameter(scene.diameter);
    law.SetThickness(25);
    g.Set(WeldValue::ProbePos, scene.probePos);
    g.Set(WeldValue::Width, 30);
    g.Set(WeldValue::BottomWidth, 14);
    g.Set(WeldValue::CapOffset, scene.offsets);
    g.Set(WeldValue::RootOffset, scene.offsets);
    g.Set(WeldValue::Thickness, 30, Plate::West);
    g.Set(WeldValue::Thickness, scene.eastThickness, Plate::East);
    g.Set(WeldValue::CapWidth, 14, Plate::West);
    g.Set(WeldValue::CapWidth, 16, Plate::East);
    g.Set(WeldValue::CapOffset, scene.offsets, Plate::West);
    g.Set(WeldValue::CapOffset, scene.offsets, Plate::East);
    g.Set(WeldValue::RootOffset, scene.offsets, Plate::West);
    g.Set(WeldValue::RootOffset, scene.offsets, Plate::East);
    g.Set(WeldValue::HighLow, scene.highLow);
    g.SetProbePlate(static_cast<Plate>(scene.probePlace));
    g.Update();
    law.SetStart(Emitting, 45);
    law.SetAperture(Emitting, 16);
    law.SetSkip(Emitting, scene.skip);
    law.SetFocalDepth(Emitting, 10);
}

using Path = std::vector<Vector3D>;

// The paths of the beams that enter under the wedge.
std::vector<Path> ComputeSector(ScanSetup& setup) {
    constexpr int Beams = 9;
    setup.SetShotCount(Beams);
    std::vector<Path> paths;
    for (int i = 0; i < Beams; ++i) {
        setup.SetCurrentShot(i);
        if (!ComputeShot(*setup.GetFocalLaw(), 35 + 5.0f * i, i == 0)) continue;
        paths.push_back(setup.GetRaysManager()->GetRay(i)->points);
        // Only pipes keep the aperture's centre in the rays' frame.
        Vector3D& centre = paths.back().front();
        if (setup.IsMavronAsym()) centre = Place(setup, centre.x, centre.y);
    }
    return paths;
}

// Within the part it comes to both sides of the weld's centre line.
bool MeetsWeld(const Path& path, float centreLine) {
    const auto isNear = [centreLine](const Vector3D& p) { return p.x > centreLine; };
    return std::any_of(path.begin() + 1, path.end(), isNear) && !std::all_of(path.begin() + 1, path.end(), isNear);
}

Path WedgeOutline(const ScanSetup& setup) {
    const CProbeInc& probe = *setup.GetProbe();
    const double w1 = probe.GetW1(), w2 = probe.GetW2(), h1 = probe.GetH1(), h2 = probe.GetH2();
    Path outline;
    for (const auto& [x, y] : {std::pair{0.0, 0.0}, {w2, 0.0}, {w2, h2}, {w1, h1}, {0.0, h1}, {0.0, 0.0}})
        outline.push_back(Place(setup, x, y));
    return outline;
}

// Along the part, 12 mm below its surface.
Path PointsWithin(const Scene& scene) {
    Path points;
    for (int x = -150; x <= 150; x += 6) {
        if (scene.kind == KindCurved) {
            const double r = scene.diameter / 2, a = x / r;
            points.push_back({float((r - 12) * std::sin(a)), float((r - 12) * std::cos(a) - r), 0});
        } else {
            points.push_back({float(x), -12, 0});
        }
    }
    return points;
}

bool SavePicture(const ScanSetup& setup, const Scene& scene, const std::vector<Path>& beams) {
    const Path wedge = WedgeOutline(setup);
    QRectF area;
    const auto include = [&area](const Path& path) {
        for (const Vector3D& p : path) area |= QRectF(p.x - 10, p.y - 10, 20, 20);
    };
    include(wedge);
    for (const Path& beam : beams) include(beam);

    Canvas canvas(area);
    DrawContour(canvas, *setup.GetFocalLaw(), PointsWithin(scene));
    canvas.Line(wedge, Qt::blue, 2);
    const CProbeInc& probe = *setup.GetProbe();
    for (int e = 0; e < probe.GetNumOfElem(); ++e)
        canvas.Dot(Place(setup, probe.GetElementX(e), probe.GetElementZ(e)), Qt::magenta, 4);
    for (size_t i = 0; i < beams.size(); ++i)
        canvas.Line(beams[i], QColor::fromHsv(static_cast<int>(i) * 30, 255, 200));
    return canvas.Save(TestHome::KeptFolder() + "/beams-" + scene.name + ".png");
}

}  // namespace

class PictureTest : public SetupTest {};

TEST_F(PictureTest, BeamsLeaveTheWedgeAndMeetTheWeld) {
    const Scene scenes[] = {
        {.name = "plate", .kind = KindSector, .probePos = 10, .skip = 1.5f},
        {.name = "plate-flush", .kind = KindSector, .probePos = 5, .skip = 1, .offsets = 0},
        {.name = "west-plate", .kind = KindAsymmetric, .probePos = 5, .skip = 1.5f, .highLow = 4, .eastThickness = 20},
        {.name = "east-plate",
         .kind = KindAsymmetric,
         .probePos = 5,
         .skip = 1.5f,
         .probePlace = 1,
         .highLow = 4,
         .eastThickness = 20},
        {.name = "pipe", .kind = KindCurved, .probePos = 5, .skip = 1.5f},
        {.name = "pipe-flush", .kind = KindCurved, .probePos = 5, .skip = 1, .offsets = 0},
        {.name = "narrow-pipe", .kind = KindCurved, .probePos = 0, .skip = 1.5f, .diameter = 240},
    };
    for (const Scene& scene : scenes) {
        SCOPED_TRACE(scene.name);
        const auto setup = Make(scene.kind);
        SetPart(*setup, scene);
        const std::vector<Path> beams = ComputeSector(*setup);
        const float centreLine =
            scene.kind == KindSector ? -scene.probePos - *setup->GetGeometry()->Get(WeldValue::Width) / 2 : 0;
        EXPECT_GE(beams.size(), 5u);
        EXPECT_GE(std::count_if(beams.begin(), beams.end(), [&](const Path& p) { return MeetsWeld(p, centreLine); }),
                  3);
        EXPECT_TRUE(SavePicture(*setup, scene, beams));
    }
}
