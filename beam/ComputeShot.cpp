#include "beam/ComputeShot.h"

#include "setup/ScanSetup.h"

bool ComputeShot(CBaseFocalLaw2D& law, float angle, bool first) {
    law.SetEmitIncidence(angle, true);
    const bool valid = law.IsBeamValid(false);
    if (CRaysManager* rays = law.GetOwner()->GetRaysManager()) rays->SetRayDisabled(rays->GetCurrentRay(), !valid);
    law.UpdateRayPath(first);
    return valid;
}
