// The focal law of a set-up: apertures, focus, angle, part; and what is computed from them: the delay of every element
// and the paths of the beam. The set-up owns it. These two bases hold the results and answer 0 for everything that a
// law doesn't have; the laws themselves derive from CBaseFocalLaw2D.
#pragma once

#include <array>
#include <vector>

#include "setup/ParamCollection.h"
#include "setup/Vector3D.h"

class CGeoContour;

class CBaseFocalLaw : public CParamCollection {
 public:
    using CParamCollection::CParamCollection;

    virtual void Recalculate() {}                    // delays and paths, then sampling, timing and gates of the set-up
    virtual void UpdateRayPath(bool /*rebuild*/) {}  // stores the current ray's path; rebuild: the contour first
    virtual CGeoContour* GetContour() { return nullptr; }
    virtual void BuildPartContour(CGeoContour& /*appendTo*/) {}
    // Does the beam enter the part behind the wedge's front? Without `entryOnly` the law must also be computed.
    virtual bool IsBeamValid(bool /*entryOnly*/) { return false; }

    // While suspended, Recalculate does nothing: for screens that change many values at once.
    void SetRecalcSuspended(bool suspended) { m_recalcSuspended = suspended; }
    bool IsRecalcSuspended() const { return m_recalcSuspended; }

    // Lengths and velocities in the set-up's unit, angles in degrees, delays in microseconds, elements from 1.
    virtual int GetEmitStart() const { return 0; }
    virtual float GetDiameter() const { return 0; }  // of the pipe; 0: a plate
    virtual int GetEmitAperture() const { return 0; }
    virtual float GetEmitFocalDepth() const { return 0; }
    virtual float GetEmitIncidence() const { return 0; }
    virtual float GetEmitSkip() const { return 0; }
    virtual float GetProbeDelay() const { return 0; }
    virtual int GetPulserMode() const { return 0; }  // 0 single, 1 dual
    virtual bool IsSinglePulser() const { return GetPulserMode() == 0; }
    virtual int GetRcvStart() const { return 0; }
    virtual int GetRcvAperture() const { return 0; }
    virtual float GetRcvFocalDepth() const { return 0; }
    virtual float GetRcvIncidence() const { return 0; }
    virtual float GetRcvSkip() const { return 0; }
    virtual float GetThickness() const { return 0; }
    virtual bool UsesThickness() const { return true; }
    virtual float GetUSVelocity() const { return 0; }
    virtual float GetSecondUS() const { return 0; }

    // With `apply` the limits of the probe, the twin value of the other side and the law follow.
    virtual void SetEmitStart(int /*value*/, bool /*apply*/) {}
    virtual void SetDiameter(float /*value*/, bool /*apply*/) {}
    virtual void SetEmitAperture(int /*value*/, bool /*apply*/) {}
    virtual void SetEmitFocalDepth(float /*value*/, bool /*apply*/) {}
    virtual void SetEmitIncidence(float /*value*/, bool /*apply*/) {}
    virtual void SetEmitSkip(float /*value*/, bool /*apply*/) {}
    virtual void SetProbeDelay(float /*value*/, bool /*apply*/) {}
    virtual void SetPulserMode(int /*value*/, bool /*apply*/) {}
    virtual void SetRcvStart(int /*value*/, bool /*apply*/) {}
    virtual void SetRcvAperture(int /*value*/, bool /*apply*/) {}
    virtual void SetRcvFocalDepth(float /*value*/, bool /*apply*/) {}
    virtual void SetRcvIncidence(float /*value*/, bool /*apply*/) {}
    virtual void SetRcvSkip(float /*value*/, bool /*apply*/) {}
    virtual void SetThickness(float /*value*/, bool /*apply*/) {}
    virtual void SetUSVelocity(float /*value*/, bool /*apply*/) {}
    virtual void SetUseThickness(bool /*value*/, bool /*apply*/) {}
    virtual void SetSecondUS(float /*value*/, bool /*apply*/) {}

 private:
    bool m_recalcSuspended = false;
};

class CBaseFocalLaw2D : public CBaseFocalLaw {
 public:
    enum Side : int { Receiving = 0, Emitting = 1 };
    using Delays = std::array<float, 64>;  // by element number - 1, microseconds; -1: the element takes no part
    using Path = std::vector<Vector3D>;    // element face, entry point, reflections, end; empty: not computed

    using CBaseFocalLaw::CBaseFocalLaw;

    // All references hold until the next Recalculate.
    const Delays& GetEmitDelays() const { return m_sides[Emitting].delays; }
    const Delays& GetReceiveDelays() const { return m_sides[Receiving].delays; }
    int GetRayPointCount(int side) const { return static_cast<int>(GetCentreRay(side).size()); }
    const Path& GetCentreRay(int side) const { return m_sides[side ? 1 : 0].centre; }
    const Path& GetEdgeRay1(int side) const { return m_sides[side ? 1 : 0].edge1; }
    const Path& GetEdgeRay2(int side) const { return m_sides[side ? 1 : 0].edge2; }  // enters nearest to the front
    float GetMaterialPath() const { return m_materialPath; }  // mm in the part, both ways for a dual law
    const std::vector<float>& GetLegLengths() const { return m_legLengths; }  // from entry 2 on

    static int CompareSign(double x) { return x > 0 ? 1 : x < 0 ? -1 : 0; }

 protected:
    struct LawSide {
        LawSide() { delays.fill(-1); }
        Delays delays;
        Path centre, edge1, edge2;
        double sine = 0, cosine = 1;  // of the incidence angle
    };
    std::array<LawSide, 2> m_sides;  // by Side
    std::vector<float> m_legLengths;
    float m_materialPath = 0;
};
