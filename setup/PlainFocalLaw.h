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
    void UpdateRayPath(bool) override {}
    void BuildPartContour(CGeoContour&) const override {}
    float GetEmitFocalDepth() const override { return 0; }
    float GetEmitIncidence() const override { return 0; }
    float GetProbeDelay() const override { return 0; }
    int GetPulserMode() const override { return 0; }
    float GetRcvFocalDepth() const override { return 0; }
    float GetRcvIncidence() const override { return 0; }
    bool UsesThickness() const override { return true; }

    void SetEmitStart(int, bool) override {}
    void SetEmitAperture(int, bool) override {}
    void SetEmitFocalDepth(float, bool) override {}
    void SetEmitIncidence(float, bool) override {}
    void SetEmitSkip(float, bool) override {}
    void SetProbeDelay(float, bool) override {}
    void SetPulserMode(int, bool) override {}
    void SetRcvStart(int, bool) override {}
    void SetRcvAperture(int, bool) override {}
    void SetRcvFocalDepth(float, bool) override {}
    void SetRcvIncidence(float, bool) override {}
    void SetRcvSkip(float, bool) override {}
    void SetThickness(float, bool) override {}
    void SetUSVelocity(float, bool) override {}
    void SetUseThickness(bool, bool) override {}

 private:
    static constexpr int Elements = 16;
};
