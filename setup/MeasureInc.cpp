#include "setup/MeasureInc.h"

#include "setup/ScanSetup.h"

namespace {

// How far the beam enters before the wedge's front edge, in millimetres and negative. While B-scans are shown, the
// law's own path is that of another beam: then the stored ray counts, which lies in the frame of the weld.
float EntryPoint(const ScanSetup& setup) {
    const RayRecord* ray = setup.GetRaysManager()->GetCurrentRayRecord();
    if (!setup.IsPostProcessing() || !ray || ray->PointCount() < 2) {
        const auto& path = setup.GetFocalLaw()->GetCentreRay(CBaseFocalLaw2D::Emitting);
        return path.size() > 1 ? -path[1].x : 0;
    }
    const float x = ray->points[1].x;
    const CGeometryColl* weld = setup.GetGeometry();
    if (!setup.IsMavronAsym() || !weld) return -x;
    if (weld->GetProbePlace() == 0) return x + setup.ToMillimetres(weld->GetProbePos() + weld->GetWestCapWeldWidth());
    return setup.ToMillimetres(weld->GetProbePos() + weld->GetEastCapWeldWidth()) - x;
}

}  // namespace

SoundProjection CMeasureInc::GetProjection() const {
    const ScanSetup& setup = *GetOwner();
    const CBaseFocalLaw2D& law = *setup.GetFocalLaw();
    return SoundProjection::OnPlate(law.GetEmitIncidence(), EntryPoint(setup) / setup.ToMillimetres(1),
                                    law.UsesThickness() ? law.GetThickness() : 0, GetLegCount());
}
