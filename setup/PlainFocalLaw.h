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

    void SetStart(LawSide, int, bool) override {}
    void SetAperture(LawSide, int, bool) override {}
    void SetFocalDepth(LawSide, float, bool) override {}
    void SetIncidence(LawSide, float, bool) override {}
    void SetSkip(LawSide, float, bool) override {}
    void SetProbeDelay(float, bool) override {}
    void SetPulserMode(int, bool) override {}
    void SetThickness(float, bool) override {}
    void SetUSVelocity(float, bool) override {}
    void SetUseThickness(bool, bool) override {}

 private:
    static constexpr int Elements = 16;
};
