// The weld geometry of a set-up. One wide interface: each kind of weld answers what it has, everything else gives 0 or
// does nothing, so views, laws and reports ask without knowing the kind. The set-up owns it.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "setup/ParamCollection.h"
#include "setup/Vector3D.h"

class CBaseProbe;
class CPrinter;
class CWnd;

class CGeometryColl : public CParamCollection {
 public:
    using CParamCollection::CParamCollection;

    void CopyFrom(const CParamCollection& other) override;  // from another weld geometry only
    void Write(bool withSteps, FileWriter& file) const override;

    virtual void UpdateLimits() {}
    virtual void RebuildOutline() {}
    virtual bool IsBevelValid() const { return false; }

    // Corners of the region to draw, in millimetres: left top, right bottom.
    virtual void GetTwoSidedViewExtent(Vector3D& /*leftTop*/, Vector3D& /*rightBottom*/, bool /*useProbePos*/,
                                       float /*probePos*/) const {}
    virtual void GetViewExtentForProbe(Vector3D& /*leftTop*/, Vector3D& /*rightBottom*/, const CBaseProbe& /*other*/,
                                       float /*otherPos*/) const {}
    virtual void GetViewExtent(Vector3D& /*leftTop*/, Vector3D& /*rightBottom*/, float /*extraWidth*/) const {}
    virtual float GetViewMargin() const { return 0; }
    virtual std::array<Vector3D, 8> GetPipeOutlineCorners() const { return {}; }
    virtual std::array<Vector3D, 8> GetOutlineCorners() const { return {}; }
    virtual std::span<const Vector3D> GetProfilePoints() const { return GetPoints(); }
    virtual std::span<const Vector3D> GetFlatProfilePoints() const { return GetProfilePoints(); }  // not bent to a pipe
    virtual std::span<const Vector3D> GetWestBevelProfile() const { return {}; }
    virtual std::span<const Vector3D> GetEastBevelProfile() const { return {}; }

    virtual void PrintReport(CPrinter& /*printer*/, const QString& /*title*/, CWnd* /*parent*/, bool /*newPage*/) {}
    virtual void PrintReportPage(CPrinter& /*printer*/, CWnd* /*parent*/) {}

    // A table of points that callers may size; empty until then.
    void AllocPoints(int count);                 // 1 to 100, all zero
    void SetPointCount(bool custom, int count);  // not custom, or a count below 1: as many as usual
    std::span<const Vector3D> GetPoints() const { return m_points; }

    // Values in the set-up's unit. Setters run no hooks, but what is drawn and limited follows.
    virtual float GetProbePos() const { return 0; }
    virtual void SetProbePos(float) {}
    virtual bool IsBevelOn() const { return false; }
    virtual void SetBevelOn(bool) {}
    virtual float GetExtendedROI() const { return 0; }
    virtual void SetExtendedROI(float) {}
    virtual bool IsExtendedROIEnabled() const { return false; }
    virtual void EnableExtendedROI(bool) {}

    // --- Symmetric weld
    virtual float GetWeldWidth() const { return 0; }
    virtual float GetBottomWeldWidth() const { return 0; }
    virtual float GetCapOffset() const { return 0; }
    virtual float GetRootOffset() const { return 0; }
    virtual float GetBevelP() const { return 0; }
    virtual float GetBevelT() const { return 0; }
    virtual float GetBevelN() const { return 0; }
    virtual float GetBevelC() const { return 0; }
    virtual float GetBevelAlpha() const { return 0; }
    virtual float GetBevelBeta() const { return 0; }
    virtual float GetBevelGamma() const { return 0; }
    virtual void SetWeldWidth(float) {}
    virtual void SetBottomWeldWidth(float) {}
    virtual void SetCapOffset(float) {}
    virtual void SetRootOffset(float) {}
    virtual void SetBevelP(float) {}
    virtual void SetBevelT(float) {}
    virtual void SetBevelN(float) {}
    virtual void SetBevelC(float) {}
    virtual void SetBevelAlpha(float) {}
    virtual void SetBevelBeta(float) {}
    virtual void SetBevelGamma(float) {}

    // --- Asymmetric weld
    virtual int GetProbePlace() const { return 0; }  // 0 West plate, 1 East plate
    virtual void SetProbePlace(int) {}
    virtual float GetSidesSpace() const { return 0; }
    virtual void SetSidesSpace(float) {}
    virtual float GetHighLow() const { return 0; }
    virtual void SetHighLow(float) {}
    virtual void SwapSides() {}
    virtual void FlipVertical() {}

    virtual float GetWestCapWeldWidth() const { return 0; }
    virtual float GetWestRootWeldWidth() const { return 0; }
    virtual float GetWestCapOffset() const { return 0; }
    virtual float GetWestRootOffset() const { return 0; }
    virtual float GetWestThickness() const { return 0; }
    virtual float GetWestBevelT() const { return 0; }
    virtual float GetWestBevelN() const { return 0; }
    virtual float GetWestBevelC() const { return 0; }
    virtual float GetWestBevelG() const { return 0; }
    virtual float GetWestBevelAlpha() const { return 0; }
    virtual float GetWestBevelBeta() const { return 0; }
    virtual float GetWestBevelGamma() const { return 0; }
    virtual float GetWestBevelTheta() const { return 0; }
    virtual float GetWestHazOffset() const { return 0; }
    virtual void SetWestCapWeldWidth(float) {}
    virtual void SetWestRootWeldWidth(float) {}
    virtual void SetWestCapOffset(float) {}
    virtual void SetWestRootOffset(float) {}
    virtual void SetWestThickness(float) {}
    virtual void SetWestBevelT(float) {}
    virtual void SetWestBevelN(float) {}
    virtual void SetWestBevelC(float) {}
    virtual void SetWestBevelG(float) {}
    virtual void SetWestBevelAlpha(float) {}
    virtual void SetWestBevelBeta(float) {}
    virtual void SetWestBevelGamma(float) {}
    virtual void SetWestBevelTheta(float) {}
    virtual void SetWestHazOffset(float) {}
    virtual float GetEastCapWeldWidth() const { return 0; }
    virtual float GetEastRootWeldWidth() const { return 0; }
    virtual float GetEastCapOffset() const { return 0; }
    virtual float GetEastRootOffset() const { return 0; }
    virtual float GetEastThickness() const { return 0; }
    virtual float GetEastBevelT() const { return 0; }
    virtual float GetEastBevelN() const { return 0; }
    virtual float GetEastBevelC() const { return 0; }
    virtual float GetEastBevelG() const { return 0; }
    virtual float GetEastBevelAlpha() const { return 0; }
    virtual float GetEastBevelBeta() const { return 0; }
    virtual float GetEastBevelGamma() const { return 0; }
    virtual float GetEastBevelTheta() const { return 0; }
    virtual float GetEastHazOffset() const { return 0; }
    virtual void SetEastCapWeldWidth(float) {}
    virtual void SetEastRootWeldWidth(float) {}
    virtual void SetEastCapOffset(float) {}
    virtual void SetEastRootOffset(float) {}
    virtual void SetEastThickness(float) {}
    virtual void SetEastBevelT(float) {}
    virtual void SetEastBevelN(float) {}
    virtual void SetEastBevelC(float) {}
    virtual void SetEastBevelG(float) {}
    virtual void SetEastBevelAlpha(float) {}
    virtual void SetEastBevelBeta(float) {}
    virtual void SetEastBevelGamma(float) {}
    virtual void SetEastBevelTheta(float) {}
    virtual void SetEastHazOffset(float) {}

 protected:
    // Older blocks lack the extended region: the last item and its switch.
    void ReadBlock(FileReader& file, bool hasExtendedROI);
    // Loaded values may lie anywhere, but regions, maps and pictures are sized by them.
    void PullIntoLimits();

    bool m_extendedROI = false;

 private:
    static constexpr int DefaultPointCount = 6;
    std::vector<Vector3D> m_points;
};
