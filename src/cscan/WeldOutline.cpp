#include "cscan/WeldOutline.h"

#include "cscan/MapAxes.h"
#include "setup/ScanSetup.h"

namespace {

// Lengths in the set-up's unit: down from the surface on which the probe stands, across from the volume's first cell.
class Tracer {
 public:
    Tracer(const ScanSetup& setup, const CScanVolume& volume, QSize size)
        : m_setup(setup), m_weld(*setup.GetGeometry()), m_volume(volume), m_size(size) {}

    void AddSymmetricHalf(float sign, bool withMargin);
    void AddAsymmetricWeld();

    std::vector<QPolygon> lines;

 private:
    float Get(WeldValue value, Plate plate = Plate::West) const { return m_weld.Get(value, plate).value_or(0); }
    float FromMillimetres(float length) const { return length / m_setup.ToMillimetres(1); }
    QPoint At(float depth, float across) const;
    float Widened(float width, float depth) const;

    const ScanSetup& m_setup;
    const CGeometryColl& m_weld;
    const CScanVolume& m_volume;
    QSize m_size;
};

QPoint Tracer::At(float depth, float across) const {
    return {m_size.width() - PixelsAlong(depth, m_volume.depthStart, m_volume.depthExtent, m_size.width()),
            m_size.height() - PixelsAlong(across, 0, m_volume.indexExtent, m_size.height())};
}

// On a pipe places are measured along the outer surface, where what lies deeper appears wider.
float Tracer::Widened(float width, float depth) const {
    const float radius = m_setup.IsCuKind() ? m_setup.GetFocalLaw()->GetDiameter().value_or(0) / 2 : 0;
    return radius > depth ? width * radius / (radius - depth) : width;
}

void Tracer::AddSymmetricHalf(float sign, bool withMargin) {
    const float surface = m_volume.depthStart + Get(WeldValue::CapOffset);
    const float back = m_volume.depthStart + m_volume.depthExtent - Get(WeldValue::RootOffset);
    const float cap = Get(WeldValue::Width) / 2;
    const float root = Widened(Get(WeldValue::BottomWidth), m_setup.GetFocalLaw()->GetThickness()) / 2;
    const float margin = withMargin ? m_weld.GetViewMargin().value_or(0) : 0;
    const float centre = m_volume.indexExtent - margin - std::max(cap, root);
    const int edge = sign > 0 ? 0 : m_size.height();

    const QPoint capEdge = At(surface, centre + sign * cap), rootEdge = At(back, centre + sign * root);
    lines.push_back({{capEdge.x(), edge}, capEdge, {m_size.width(), capEdge.y()}});
    lines.push_back({{rootEdge.x(), edge}, rootEdge, {-1, rootEdge.y()}});
    QPolygon flank{rootEdge};
    for (const Vector3D& point : m_weld.GetFlatProfilePoints()) {
        const float depth = FromMillimetres(point.y);
        if (m_weld.IsBevelOn()) flank << At(surface + depth, centre + sign * Widened(FromMillimetres(point.x), depth));
    }
    lines.push_back(flank << capEdge);
}

// The probe's plate lies at the bottom of the picture.
void Tracer::AddAsymmetricWeld() {
    const Plate own = m_weld.GetProbePlate().value_or(Plate::West);
    const float centre =
        Get(WeldValue::HazOffset, own) + std::max(Get(WeldValue::CapWidth, own), Get(WeldValue::RootWidth, own));
    const float westSurface = own == Plate::West ? 0 : -Get(WeldValue::HighLow);
    const float eastwards = own == Plate::West ? 1 : -1;
    QPolygon capTop, rootBottom;
    for (const Plate plate : BothPlates) {
        const float surface = westSurface + (plate == Plate::East ? Get(WeldValue::HighLow) : 0);
        const float back = surface + Get(WeldValue::Thickness, plate);
        const float sign = plate == own ? -1 : 1, edge = plate == own ? 0 : m_volume.indexExtent;
        const float cap = centre + sign * Get(WeldValue::CapWidth, plate), capOffset = Get(WeldValue::CapOffset, plate);
        const float root = centre + sign * Get(WeldValue::RootWidth, plate);
        const float rootOffset = Get(WeldValue::RootOffset, plate);
        capTop << At(surface - capOffset, cap);
        rootBottom << At(back + rootOffset, root);
        lines.push_back({At(surface, edge), At(surface, cap), capTop.last()});
        lines.push_back({At(back, edge), At(back, root), rootBottom.last()});

        if (!m_weld.IsBevelOn()) {
            lines.push_back({At(surface - std::min(capOffset, 0.f), cap), At(back + std::min(rootOffset, 0.f), root)});
            continue;
        }
        QPolygon flank{At(back, root)};
        for (const Vector3D& point : m_weld.GetBevelProfile(plate))
            flank << At(westSurface - FromMillimetres(point.y), centre + eastwards * FromMillimetres(point.x));
        lines.push_back(flank << At(surface, cap));
    }
    lines.insert(lines.end(), {capTop, rootBottom});
}

}  // namespace

std::vector<QPolygon> TraceWeldOutline(const ScanSetup& setup, const CScanVolume& volume, QSize size, bool withMargin) {
    if (!setup.GetGeometry()) return {};
    Tracer tracer(setup, volume, size);
    if (setup.IsMavronAsym())
        tracer.AddAsymmetricWeld();
    else
        for (const float sign : {1.f, -1.f}) tracer.AddSymmetricHalf(sign, withMargin);
    return tracer.lines;
}
