// What the focal laws of plates and pipes have in common: a probe on a wedge, an emitting and a receiving side with the
// same five values each, the reactions to the operator's steps, and the way from the values to the delays. The derived
// laws say where their items lie and which solver computes a side.
#pragma once

#include <array>
#include <optional>

#include "beam/BeamSolver.h"
#include "beam/GeoContour.h"
#include "beam/PartContour.h"
#include "setup/FocalLaw.h"

class CProbeInc;

class CWedgeFocalLaw : public CBaseFocalLaw2D {
 public:
    void Recalculate() override;
    void UpdateRayPath(bool rebuild) override;
    bool IsBeamValid(bool entryOnly) override;

    int GetEmitStart() const override { return GetIntValue(Of(Emitting).start); }
    int GetEmitAperture() const override { return GetIntValue(Of(Emitting).aperture); }
    float GetEmitFocalDepth() const override { return GetValue(Of(Emitting).focalDepth); }
    float GetEmitIncidence() const override { return GetValue(Of(Emitting).incidence); }
    float GetEmitSkip() const override { return GetValue(Of(Emitting).skip); }
    float GetProbeDelay() const override { return GetValue(m_items.probeDelay); }
    int GetPulserMode() const override { return GetIntValue(m_items.pulserMode); }
    int GetRcvStart() const override { return GetIntValue(Of(Receiving).start); }
    int GetRcvAperture() const override { return GetIntValue(Of(Receiving).aperture); }
    float GetRcvFocalDepth() const override { return GetValue(Of(Receiving).focalDepth); }
    float GetRcvIncidence() const override { return GetValue(Of(Receiving).incidence); }
    float GetRcvSkip() const override { return GetValue(Of(Receiving).skip); }
    float GetThickness() const override { return GetValue(m_items.thickness); }
    float GetUSVelocity() const override { return GetValue(m_items.velocity); }

    void SetEmitStart(int value, bool apply) override { SetStart(Emitting, value, apply); }
    void SetEmitAperture(int value, bool apply) override { SetAperture(Emitting, value, apply); }
    void SetEmitFocalDepth(float value, bool apply) override { SetFocalDepth(Emitting, value, apply); }
    void SetEmitIncidence(float value, bool apply) override { SetIncidence(Emitting, value, apply); }
    void SetEmitSkip(float value, bool apply) override { SetSkip(Emitting, value, apply); }
    void SetRcvStart(int value, bool apply) override { SetStart(Receiving, value, apply); }
    void SetRcvAperture(int value, bool apply) override { SetAperture(Receiving, value, apply); }
    void SetRcvFocalDepth(float value, bool apply) override { SetFocalDepth(Receiving, value, apply); }
    void SetRcvIncidence(float value, bool apply) override { SetIncidence(Receiving, value, apply); }
    void SetRcvSkip(float value, bool apply) override { SetSkip(Receiving, value, apply); }
    void SetProbeDelay(float value, bool apply) override;
    void SetPulserMode(int value, bool apply) override;
    void SetThickness(float value, bool apply) override;
    void SetUSVelocity(float value, bool apply) override;

    bool OnBeforeIncrease(int index) override;
    void OnAfterDecrease(int index, float oldValue) override { OnAfterStep(index, oldValue, false); }
    void OnAfterIncrease(int index, float oldValue) override { OnAfterStep(index, oldValue, true); }

 protected:
    struct SideItems {
        int start, aperture, focalDepth, incidence, skip;
    };
    struct Items {
        std::array<SideItems, 2> sides;  // by Side
        int probeDelay, pulserMode, thickness, velocity;
    };

    // A law lives inside a scan set-up, never alone.
    CWedgeFocalLaw(ScanSetup* owner, const Items& items) : CBaseFocalLaw2D(owner), m_items(items) {}

    // --- What the part decides
    virtual SideLaw Solve(const WedgeProbe& probe, const BeamSide& side) const = 0;
    virtual std::optional<BeamEntry> FindEntry(const WedgeProbe& probe, const BeamSide& side) const = 0;
    virtual RayPath TracePath(CGeoContour& contour, const BeamEntry& entry, const BeamSide& side) const = 0;
    // One computation for both ways, whatever the pulser mode says.
    virtual bool ReceivesAsItEmits() const { return IsSinglePulser(); }
    // A pair's beams only skim the surface; their probe delay is the operator's.
    virtual bool IsTofdBeam() const;
    virtual bool IsThicknessPossible() const { return true; }
    virtual void OnOwnItemStep(int /*index*/, float /*oldValue*/, bool /*up*/) {}  // not one of `Items`

    void DefineSideItems(float mostSkip, float tofdIncidence);
    void DefineCommonItems(unsigned probeDelayTraits);
    ParamRow VelocityRow(int index, int id, const char* name) const;

    const CProbeInc& ProbeOf(int side) const;  // a TOFD pair receives with its second one
    WedgeProbe ReadProbe(int side) const;
    BeamSide ReadSide(int side) const;
    double Millimetres(float value) const;  // a velocity: m/s

    // Sets the labels of the focal depths, which are distances along the beam without the thickness.
    void EnableThickness(bool on);
    void PullDepthsToThickness();
    int GetLegs(int side) const;

    const SideItems& Of(int side) const { return m_items.sides[static_cast<size_t>(side)]; }

    void Unfreeze();
    void UpdateWeld();                                      // its limits follow thickness, diameter and skip
    void StepVelocity(int index, float oldValue, bool up);  // the pulser-receiver's range follows

 private:
    void DefineTwins(ParamRow row, int receivingId, Text receivingLabel, unsigned emittingTraits = 0);

    void OnAfterStep(int index, float oldValue, bool up);
    void StepThickness(float oldValue, bool up);
    void StepAperture(int side, float oldValue, bool up);
    void StepBeamValue(int index, float oldValue, bool check);
    // Recomputes the law after a step; a beam that enters in front of the wedge takes the step back.
    void Check(int index, float oldValue);

    void SetStart(int side, int value, bool apply);
    void SetAperture(int side, int value, bool apply);
    void SetFocalDepth(int side, float value, bool apply);
    void SetIncidence(int side, float value, bool apply);
    void SetSkip(int side, float value, bool apply);
    void Follow(int index, bool apply);          // mirrors and recomputes when asked to
    std::optional<int> TwinOf(int index) const;  // the same item of the other side
    void Mirror(int index);                      // to the other side, unless the law is dual
    void SetAndMirror(int index, float value);
    void ReceiveLikeEmitting();
    float LimitDepth(float value) const;
    float LimitToProbe(int side, int value, int otherItem) const;

    bool Compute();
    void Store(int side, const SideLaw& law);
    void ClearResults();
    void StoreProbeDelay(double delay);
    void TellMeasure();  // gates and DAC curve

    Items m_items;
    CGeoContour m_contour;  // the inspected part
};
