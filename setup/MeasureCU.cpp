#include "setup/MeasureCU.h"

#include <cmath>

#include "setup/ScanSetup.h"

namespace {

// As for plates, along the outer surface. Stored rays lie in the pipe's frame: the weld at the top, (0, 0).
float EntryPoint(const ScanSetup& setup) {
    const RayRecord* ray = setup.GetRaysManager()->GetCurrentRayRecord();
    const CGeometryColl* weld = setup.GetGeometry();
    if (!setup.IsPostProcessing() || !ray || ray->PointCount() < 2 || !weld) {
        const auto& path = setup.GetFocalLaw()->GetCentreRay(CBaseFocalLaw2D::Emitting);
        return path.size() > 1 ? -path[1].x : 0;
    }
    const float radius = setup.ToUserUnits(setup.GetFocalLaw()->GetDiameter()) / 2;
    const float fromWeld = radius * std::atan2(ray->points[1].x, ray->points[1].y + radius);
    return setup.ToUserUnits(weld->GetProbePos() + weld->GetWeldWidth() / 2) - fromWeld;
}

}  // namespace

SoundProjection CMeasureCU::GetProjection() const {
    const ScanSetup& setup = *GetOwner();
    const CBaseFocalLaw2D& law = *setup.GetFocalLaw();
    return SoundProjection::OnPipe(law.GetEmitIncidence(), EntryPoint(setup) / setup.ToUserUnits(1), law.GetThickness(),
                                   law.GetDiameter(), GetLegCount());
}
