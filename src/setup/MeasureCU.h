// The measure of pipes: x runs along the outer surface, y is the depth below it.
#pragma once

#include "setup/BaseMeasure.h"

class CMeasureCU : public CBaseMeasure {
 public:
    using CBaseMeasure::CBaseMeasure;
    SoundProjection ProjectRay(int ray, float degrees) const override;
};
