// The law of a set-up for whose kind nobody entered a maker: a straight beam through a plate, all elements at once. It
// keeps such a set-up usable; its values don't change.
#pragma once

#include "setup/FocalLaw.h"

class CPlainFocalLaw : public CBaseFocalLaw2D {
 public:
    using CBaseFocalLaw2D::CBaseFocalLaw2D;

    void Recalculate() override;
    bool IsBeamValid(bool) override { return true; }
    int GetEmitStart() const override { return 1; }
    int GetEmitAperture() const override { return Elements; }
    float GetEmitSkip() const override { return 0.5f; }
    int GetRcvStart() const override { return 1; }
    int GetRcvAperture() const override { return Elements; }
    float GetRcvSkip() const override { return 0.5f; }
    float GetThickness() const override;
    float GetUSVelocity() const override;

 private:
    static constexpr int Elements = 16;
};
