// The weld that is the same on both sides of its centre line, on a plate or around a pipe: widths, cap, root and bevel,
// and what is drawn of them. Its limits follow the focal law's thickness and diameter. The scan set-up owns it.
#pragma once

#include <array>

#include "beam/BeamSolver.h"
#include "setup/GeometryColl.h"

class CGeoMavron : public CGeometryColl {
 public:
    enum Item {
        ProbePos,
        WeldWidth,
        BottomWeldWidth,
        CapOffset,
        RootOffset,
        BevelP,      // root gap
        BevelT,      // height where the land ends
        BevelN,      // height where the lower bevel meets the upper one
        BevelC,      // height of the back bevel
        BevelAlpha,  // upper bevel
        BevelBeta,   // lower bevel
        BevelGamma,  // back bevel
        BevelOn,
        ExtendedROI,
        ItemCount
    };

    using CGeometryColl::CGeometryColl;

    void UpdateLimits() override;
    void RebuildOutline() override;
    bool IsBevelValid() const override;
    void GetViewExtentForProbe(Vector3D& leftTop, Vector3D& rightBottom, const CBaseProbe& other,
                               float otherPos) const override;
    // An extra width below 0: without room for the probe.
    void GetViewExtent(Vector3D& leftTop, Vector3D& rightBottom, float extraWidth) const override;
    float GetViewMargin() const override;
    // Pipes only: edges of cap and root, then cap top and root bottom; each right before left.
    std::array<Vector3D, 8> GetPipeOutlineCorners() const override { return m_corners; }
    // Half of the groove from the back wall to the surface; x from the centre line, y down. On pipes bent to the wall.
    std::span<const Vector3D> GetProfilePoints() const override { return m_profile; }
    std::span<const Vector3D> GetFlatProfilePoints() const override { return m_flatProfile; }

    float GetProbePos() const override { return GetValue(ProbePos); }
    void SetProbePos(float value) override { SetWeldValue(ProbePos, value); }
    bool IsBevelOn() const override { return GetIntValue(BevelOn) != 0; }
    void SetBevelOn(bool on) override { SetItemValue(BevelOn, on); }
    float GetExtendedROI() const override { return m_extendedROI ? GetValue(ExtendedROI) : 0; }
    void SetExtendedROI(float value) override { SetItemValue(ExtendedROI, value); }
    bool IsExtendedROIEnabled() const override { return m_extendedROI; }
    void EnableExtendedROI(bool on) override;

    float GetWeldWidth() const override { return GetValue(WeldWidth); }
    float GetBottomWeldWidth() const override { return GetValue(BottomWeldWidth); }
    float GetCapOffset() const override { return GetValue(CapOffset); }
    float GetRootOffset() const override { return GetValue(RootOffset); }
    float GetBevelP() const override { return GetValue(BevelP); }
    float GetBevelT() const override { return GetValue(BevelT); }
    float GetBevelN() const override { return GetValue(BevelN); }
    float GetBevelC() const override { return GetValue(BevelC); }
    float GetBevelAlpha() const override { return GetValue(BevelAlpha); }
    float GetBevelBeta() const override { return GetValue(BevelBeta); }
    float GetBevelGamma() const override { return GetValue(BevelGamma); }
    void SetWeldWidth(float value) override { SetWeldValue(WeldWidth, value); }
    void SetBottomWeldWidth(float value) override { SetWeldValue(BottomWeldWidth, value); }
    void SetCapOffset(float value) override { SetWeldValue(CapOffset, value); }
    void SetRootOffset(float value) override { SetWeldValue(RootOffset, value); }
    void SetBevelP(float value) override { SetBevelValue(BevelP, value); }
    void SetBevelT(float value) override { SetBevelValue(BevelT, value); }
    void SetBevelN(float value) override { SetBevelValue(BevelN, value); }
    void SetBevelC(float value) override { SetBevelValue(BevelC, value); }
    void SetBevelAlpha(float value) override { SetBevelValue(BevelAlpha, value); }
    void SetBevelBeta(float value) override { SetBevelValue(BevelBeta, value); }
    void SetBevelGamma(float value) override { SetBevelValue(BevelGamma, value); }

    uint16_t GetClassTag() const override { return 2; }
    void Read(FileReader& file, int version) override { ReadBlock(file, version >= 2); }
    void SetDefaults() override;
    void Update(bool full) override;
    void OnAfterDecrease(int index, float) override { OnAfterStep(index); }
    void OnAfterIncrease(int index, float) override { OnAfterStep(index); }

 private:
    void SetWeldValue(int index, float value);
    void SetBevelValue(int index, float value);
    void OnAfterStep(int index);
    void UpdateBevelLimits();
    void BuildProfilePoints();
    double Millimetres(int index) const;
    PipePart ReadPart() const;  // a plate has the radius 0

    std::array<Vector3D, 8> m_corners{};
    std::array<Vector3D, 5> m_profile{};
    std::array<Vector3D, 5> m_flatProfile{};
};
