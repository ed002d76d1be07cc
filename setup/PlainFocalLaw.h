// The law of a set-up for whose kind nobody entered a maker: a straight beam through a plate, all elements at once. It
// keeps such a set-up usable; its values don't change.
#pragma once

#include "setup/FocalLaw.h"

class CPlainFocalLaw : public CBaseFocalLaw2D {
 public:
    using CBaseFocalLaw2D::CBaseFocalLaw2D;

    void Recalculate() override;
    bool IsBeamValid(bool) override { return true; }
    int GetStart(LawSide) const override { return 1; }
    int GetAperture(LawSide) const override { return Elements; }
    float GetSkip(LawSide) const override { return 0.5f; }
    float GetThickness() const override;
    float GetUSVelocity() const override;
    void UpdateRayPath(bool) override {}
    void BuildPartContour(CGeoContour&) const override {}
    float GetFocalDepth(LawSide) const override { return 0; }
    float GetIncidence(LawSide) const override { return 0; }
    float GetProbeDelay() const override { return 0; }
    int GetPulserMode() const override { return 0; }
    bool UsesThickness() const override { return true; }

    void SetStart(LawSide, int) override {}
    void SetAperture(LawSide, int) override {}
    void SetFocalDepth(LawSide, float) override {}
    void SetIncidence(LawSide, float) override {}
    void SetSkip(LawSide, float) override {}
    void SetProbeDelay(float) override {}
    void SetPulserMode(int) override {}
    void SetThickness(float) override {}
    void SetUSVelocity(float) override {}
    void SetUseThickness(bool) override {}
    void StoreAperture(LawSide, int) override {}
    void StoreIncidence(LawSide, float) override {}
    void StoreSkip(LawSide, float) override {}
    void StoreThickness(float) override {}
    void StoreUseThickness(bool) override {}

 private:
    static constexpr int Elements = 16;
};
