#include "beam/FocalLawInc.h"

#include <cmath>

#include "base/LDBReader.h"
#include "beam/PlaneGeometry.h"
#include "platform/File.h"
#include "setup/ScanSetup.h"

CFocalLawInc::CFocalLawInc(ScanSetup* owner)
    : CWedgeFocalLaw(owner, {.sides = {{{RcvStart, RcvAperture, RcvFocalDepth, RcvIncidence, RcvSkip},
                                        {EmitStart, EmitAperture, EmitFocalDepth, EmitIncidence, EmitSkip}}},
                             .probeDelay = ProbeDelay,
                             .pulserMode = PulserMode,
                             .thickness = Thickness,
                             .velocity = USVelocity}) {}

void CFocalLawInc::SetDefaults() {
    CreateItems(ItemCount);
    DefineCommonItems(3, 60);
    DefineItem({.index = UseThickness,
                .id = 1080,
                .name = "UseThickness",
                .kind = ParamChoice,
                .label = 198,
                .defaultValue = 1,
                .choices = {LangText(Text::Off), LangText(Text::On)},
                .wrap = true});
    PARAM_DEFINITION velocity = VelocityDefinition();
    DefineItem(velocity);
    velocity.index = SecondUS;
    velocity.id = 1075;
    velocity.name = "SecondUS";
    DefineItem(velocity);
    EnableThickness(UsesThickness());
}

// ---------------------------------------------------------------------------------------------- the part

PlatePart CFocalLawInc::ReadPart() const {
    return {Millimetres(GetThickness()), UsesThickness(), Millimetres(GetUSVelocity())};
}

SideLaw CFocalLawInc::Solve(const WedgeProbe& probe, const BeamSide& side) const {
    return SolvePlate(probe, side, ReadPart());
}

std::optional<BeamEntry> CFocalLawInc::FindEntry(const WedgeProbe& probe, const BeamSide& side) const {
    return FindPlateEntry(probe, side, ReadPart());
}

void CFocalLawInc::BuildPartContour(CGeoContour& contour) {
    const ScanSetup& setup = *GetOwner();
    const CGeometryColl* geometry = setup.GetGeometry();
    const auto mm = [this](float value) { return Millimetres(value); };
    const double thickness = mm(GetThickness());
    if (geometry && setup.IsMavronAsym()) {
        const CGeometryColl& g = *geometry;
        AddAsymmetricJoint(
            contour, {.west = {mm(g.GetWestThickness()), mm(g.GetWestCapWeldWidth()), mm(g.GetWestRootWeldWidth()),
                               mm(g.GetWestCapOffset()), mm(g.GetWestRootOffset())},
                      .east = {mm(g.GetEastThickness()), mm(g.GetEastCapWeldWidth()), mm(g.GetEastRootWeldWidth()),
                               mm(g.GetEastCapOffset()), mm(g.GetEastRootOffset())},
                      .highLow = mm(g.GetHighLow()),
                      .probeOnEast = g.GetProbePlace() != 0});
    } else if (geometry && setup.IsSectorKind()) {
        AddPlateWithWeld(contour, thickness,
                         {mm(geometry->GetProbePos()), mm(geometry->GetWeldWidth()), mm(geometry->GetBottomWeldWidth()),
                          mm(geometry->GetCapOffset()), mm(geometry->GetRootOffset())});
    } else {
        AddPlate(contour, thickness);
    }
}

RayPath CFocalLawInc::TracePath(CGeoContour& contour, const BeamEntry& entry, const BeamSide& side) const {
    constexpr double kDown = 1.5 * kPi;
    const double angle = ToRadians(side.incidence);
    const int legs = UsesThickness() ? side.legs : 1;
    const auto point = [](double x, double y) { return Vector3D{static_cast<float>(x), static_cast<float>(y), 0}; };
    const Vector3D centre = point(entry.centre.x, entry.centre.y);  // always in the probe's frame

    const CGeometryColl* geometry = GetOwner()->GetGeometry();
    if (!geometry || !GetOwner()->IsMavronAsym()) {
        return TraceBeam(contour, centre, point(entry.point.x, 0), kDown - angle, legs);
    }
    // The joint's frame is centred on the weld; the probe looks at it from its own plate.
    const double fromCapEdge = Millimetres(geometry->GetProbePos()) + entry.point.x;
    if (geometry->GetProbePlace() == 0) {
        const double x = -Millimetres(geometry->GetWestCapWeldWidth()) - fromCapEdge;
        return TraceBeam(contour, centre, point(x, 0), kDown + angle, legs);
    }
    const double x = Millimetres(geometry->GetEastCapWeldWidth()) + fromCapEdge;
    return TraceBeam(contour, centre, point(x, -Millimetres(geometry->GetHighLow())), kDown - angle, legs);
}

// ---------------------------------------------------------------------------------------------- thickness correction

void CFocalLawInc::SetUseThickness(bool value, bool apply) {
    const bool before = UsesThickness();
    ForceItemValue(UseThickness, value);
    if (!apply) return;
    if (value) {
        PullDepthsToThickness();
    } else if (before) {
        TurnDepthsIntoDistances();
    }
    EnableThickness(value);
    Recalculate();
}

// Gives the operator a distance to start from.
void CFocalLawInc::TurnDepthsIntoDistances() {
    RefreshAngles();
    for (const int side : {Emitting, Receiving}) {
        const int index = Of(side).focalDepth;
        const double cosine = m_sides[static_cast<size_t>(side)].cosine;
        const double thickness = GetThickness();
        const double depth = GetValue(index);
        const int legs = GetLegs(side);
        const double path = (legs * thickness - (legs % 2 ? thickness - depth : depth)) / cosine;
        ForceItemValue(index, static_cast<float>(path * cosine));
    }
}

void CFocalLawInc::SetSecondUS(float value, bool apply) {
    ForceItemValue(SecondUS, value);
    if (apply) Recalculate();
}

void CFocalLawInc::OnOwnItemStep(int index, float oldValue, bool up) {
    if (index == SecondUS) {
        StepVelocity(index, oldValue, up);
    } else {
        Unfreeze();
    }
}

void CFocalLawInc::Update(bool full) {
    ScanSetup& setup = *GetOwner();
    if (full) RefreshAngles();
    if (full || setup.IsTofdPair()) SetUseThickness(UsesThickness(), true);
    CGeometryColl* geometry = setup.GetGeometry();
    // The probe's plate decides the thickness.
    if (full && geometry && setup.IsMavronAsym()) geometry->SetProbePlace(geometry->GetProbePlace());
    // The item's place, not its id: nobody has that id, and windows take an unknown one as "something changed".
    if (CPulrec* pulrec = setup.GetPulrec()) pulrec->OnParameterChanged(PulserMode);
}

// ---------------------------------------------------------------------------------------------- file

void CFocalLawInc::Write(bool withSteps, FileWriter& file) const {
    CWedgeFocalLaw::Write(withSteps, file);
    file.Write<int32_t>(0);  // room for an extension
}

void CFocalLawInc::Read(FileReader& file, int version) {
    CWedgeFocalLaw::Read(file, version);
    if (version >= 2) file.Read<int32_t>();
}
