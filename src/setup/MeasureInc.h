// The measure of plates: the beam runs straight and is folded at back wall and surface.
#pragma once

#include "setup/BaseMeasure.h"

class CMeasureInc : public CBaseMeasure {
 public:
    using CBaseMeasure::CBaseMeasure;
    SoundProjection ProjectRay(int ray, float degrees) const override;
};
