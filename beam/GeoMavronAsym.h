// A butt weld between a West and an East plate that may differ in thickness and height, each with its own weld edges,
// cap, root and bevel. The plate that the probe stands on gives the focal law its thickness. The scan set-up owns it.
//
// Drawn in millimetres: the weld's centre line is x = 0, West negative; the West plate's surface is y = 0, y grows
// upwards.
#pragma once

#include <array>

#include "setup/GeometryColl.h"

class CGeoMavronAsym : public CGeometryColl {
 public:
    enum Item {
        ProbePos,
        ProbePlace,
        SidesSpace,  // gap between the bevels' vertical faces
        HighLow,     // how much lower the East plate's surface lies
        Spare,       // never defined, but four bytes in files
        BevelOn,
        WestThickness,
        WestCapWeldWidth,
        WestRootWeldWidth,
        WestCapOffset,
        WestRootOffset,
        WestBevelT,
        WestBevelN,
        WestBevelC,
        WestBevelG,
        WestBevelAlpha,
        WestBevelBeta,
        WestBevelGamma,
        WestBevelTheta,
        WestHazOffset,
        EastThickness,
        EastCapWeldWidth,
        EastRootWeldWidth,
        EastCapOffset,
        EastRootOffset,
        EastBevelT,
        EastBevelN,
        EastBevelC,
        EastBevelG,
        EastBevelAlpha,
        EastBevelBeta,
        EastBevelGamma,
        EastBevelTheta,
        EastHazOffset,
        ExtendedROI,
        ItemCount
    };

    using CGeometryColl::CGeometryColl;

    void UpdateLimits() override;
    void RebuildOutline() override;
    bool IsBevelValid() const override;
    // The probe's place counts on both sides; `useProbePos`: the given one, in the set-up's unit, instead of the own.
    void GetTwoSidedViewExtent(Vector3D& leftTop, Vector3D& rightBottom, bool useProbePos,
                               float probePos) const override;
    // Edges of cap and root, cap tops, root bottoms; each West before East.
    std::array<Vector3D, 8> GetOutlineCorners() const override { return m_corners; }
    // From the bottom surface to the top one.
    std::span<const Vector3D> GetWestBevelProfile() const override { return m_profiles[0]; }
    std::span<const Vector3D> GetEastBevelProfile() const override { return m_profiles[1]; }

    float GetProbePos() const override { return GetValue(ProbePos); }
    void SetProbePos(float value) override { SetOutlineValue(ProbePos, value); }
    bool IsBevelOn() const override { return GetIntValue(BevelOn) != 0; }
    void SetBevelOn(bool on) override;
    void SetExtendedROI(float value) override { SetItemValue(ExtendedROI, value); }
    void EnableExtendedROI(bool on) override { m_extendedROI = on; }
    int GetProbePlace() const override { return GetIntValue(ProbePlace); }
    void SetProbePlace(int place) override;
    float GetSidesSpace() const override { return GetValue(SidesSpace); }
    void SetSidesSpace(float value) override { SetOutlineValue(SidesSpace, value); }
    float GetHighLow() const override { return GetValue(HighLow); }
    void SetHighLow(float value) override { SetOutlineValue(HighLow, value); }
    void SwapSides() override;
    void FlipVertical() override;

    float GetWestCapWeldWidth() const override { return GetValue(WestCapWeldWidth); }
    float GetWestRootWeldWidth() const override { return GetValue(WestRootWeldWidth); }
    float GetWestCapOffset() const override { return GetValue(WestCapOffset); }
    float GetWestRootOffset() const override { return GetValue(WestRootOffset); }
    float GetWestThickness() const override { return GetValue(WestThickness); }
    float GetWestBevelT() const override { return GetValue(WestBevelT); }
    float GetWestBevelN() const override { return GetValue(WestBevelN); }
    float GetWestBevelC() const override { return GetValue(WestBevelC); }
    float GetWestBevelG() const override { return GetValue(WestBevelG); }
    float GetWestBevelAlpha() const override { return GetValue(WestBevelAlpha); }
    float GetWestBevelBeta() const override { return GetValue(WestBevelBeta); }
    float GetWestBevelGamma() const override { return GetValue(WestBevelGamma); }
    float GetWestBevelTheta() const override { return GetValue(WestBevelTheta); }
    float GetWestHazOffset() const override { return GetValue(WestHazOffset); }
    void SetWestCapWeldWidth(float value) override { SetOutlineValue(WestCapWeldWidth, value); }
    void SetWestRootWeldWidth(float value) override { SetOutlineValue(WestRootWeldWidth, value); }
    void SetWestCapOffset(float value) override { SetOutlineValue(WestCapOffset, value); }
    void SetWestRootOffset(float value) override { SetOutlineValue(WestRootOffset, value); }
    void SetWestThickness(float value) override { SetPlateThickness(WestThickness, value); }
    void SetWestBevelT(float value) override { SetBevelValue(WestBevelT, value); }
    void SetWestBevelN(float value) override { SetBevelValue(WestBevelN, value); }
    void SetWestBevelC(float value) override { SetBevelValue(WestBevelC, value); }
    void SetWestBevelG(float value) override { SetBevelValue(WestBevelG, value); }
    void SetWestBevelAlpha(float value) override { SetBevelValue(WestBevelAlpha, value); }
    void SetWestBevelBeta(float value) override { SetBevelValue(WestBevelBeta, value); }
    void SetWestBevelGamma(float value) override { SetBevelValue(WestBevelGamma, value); }
    void SetWestBevelTheta(float value) override { SetBevelValue(WestBevelTheta, value); }
    void SetWestHazOffset(float value) override { SetOutlineValue(WestHazOffset, value); }
    float GetEastCapWeldWidth() const override { return GetValue(EastCapWeldWidth); }
    float GetEastRootWeldWidth() const override { return GetValue(EastRootWeldWidth); }
    float GetEastCapOffset() const override { return GetValue(EastCapOffset); }
    float GetEastRootOffset() const override { return GetValue(EastRootOffset); }
    float GetEastThickness() const override { return GetValue(EastThickness); }
    float GetEastBevelT() const override { return GetValue(EastBevelT); }
    float GetEastBevelN() const override { return GetValue(EastBevelN); }
    float GetEastBevelC() const override { return GetValue(EastBevelC); }
    float GetEastBevelG() const override { return GetValue(EastBevelG); }
    float GetEastBevelAlpha() const override { return GetValue(EastBevelAlpha); }
    float GetEastBevelBeta() const override { return GetValue(EastBevelBeta); }
    float GetEastBevelGamma() const override { return GetValue(EastBevelGamma); }
    float GetEastBevelTheta() const override { return GetValue(EastBevelTheta); }
    float GetEastHazOffset() const override { return GetValue(EastHazOffset); }
    void SetEastCapWeldWidth(float value) override { SetOutlineValue(EastCapWeldWidth, value); }
    void SetEastRootWeldWidth(float value) override { SetOutlineValue(EastRootWeldWidth, value); }
    void SetEastCapOffset(float value) override { SetOutlineValue(EastCapOffset, value); }
    void SetEastRootOffset(float value) override { SetOutlineValue(EastRootOffset, value); }
    void SetEastThickness(float value) override { SetPlateThickness(EastThickness, value); }
    void SetEastBevelT(float value) override { SetBevelValue(EastBevelT, value); }
    void SetEastBevelN(float value) override { SetBevelValue(EastBevelN, value); }
    void SetEastBevelC(float value) override { SetBevelValue(EastBevelC, value); }
    void SetEastBevelG(float value) override { SetBevelValue(EastBevelG, value); }
    void SetEastBevelAlpha(float value) override { SetBevelValue(EastBevelAlpha, value); }
    void SetEastBevelBeta(float value) override { SetBevelValue(EastBevelBeta, value); }
    void SetEastBevelGamma(float value) override { SetBevelValue(EastBevelGamma, value); }
    void SetEastBevelTheta(float value) override { SetBevelValue(EastBevelTheta, value); }
    void SetEastHazOffset(float value) override { SetOutlineValue(EastHazOffset, value); }

    uint16_t GetClassTag() const override { return 3; }
    void Read(FileReader& file, int version) override { ReadBlock(file, version >= 3); }
    void SetDefaults() override;
    void Update(bool full) override;
    void OnAfterDecrease(int index, float) override { OnAfterStep(index); }
    void OnAfterIncrease(int index, float) override { OnAfterStep(index); }

 private:
    enum Plate : int { West, East };
    struct BevelShape;

    // The same item of either plate, named by the West one.
    static int Of(Plate plate, int westItem) {
        return plate == West ? westItem : westItem + EastThickness - WestThickness;
    }
    float PlateValue(Plate plate, int westItem) const { return GetValue(Of(plate, westItem)); }
    double Unit() const;  // millimetres in the set-up's unit
    BevelShape MeasureBevel(Plate plate, double unit) const;

    void SetOutlineValue(int index, float value);
    void SetBevelValue(int index, float value);
    void SetPlateThickness(int index, float value);
    void OnAfterStep(int index);
    void HandThicknessToLaw();
    void SwapParams(int a, int b);
    void FlipBevel(Plate plate);
    void CheckBevel();
    void UpdateBevelLimits();
    void BuildProfilePoints();

    std::array<Vector3D, 8> m_corners{};
    std::array<std::array<Vector3D, 6>, 2> m_profiles{};  // by Plate
};
