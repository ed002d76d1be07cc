#include "beam/GeoMavronAsym.h"

#include <algorithm>
#include <cmath>

#include "base/LDBReader.h"
#include "beam/GeometryItem.h"
#include "beam/PlaneGeometry.h"
#include "setup/ScanSetup.h"

namespace {

constexpr float kWidthStepsInch[] = {0.01f, 0.05f, 0.1f, 0.2f, 0.5f, 1};

using G = CGeoMavronAsym;
using enum Plate;

const GeometryItem kCommonItems[] = {
    ProbePosItem(G::ProbePos),
    {G::SidesSpace, 1132, "SidesSpace", -1, "P", {0, 100, 0, 1, kPosSteps, 1}, {0, 4, 0, 2, kPosStepsInch, 1}},
    {G::HighLow, 1133, "HighLow", 711, "", {-100, 100, 0, 1, kOffsetSteps, 1}, {-4, 4, 0, 2, kPosStepsInch, 1}},
};

constexpr GeometryRange Angle(float limit, float defaultValue) {
    return {-limit, limit, defaultValue, 1, kAngleSteps, 3};
}

// West items; the East ones differ by the next id and the next label.
const GeometryItem kPlateItems[] = {
    {G::WestThickness,
     1134,
     "Thickness",
     712,
     "",
     {2.8f, 300, 30, 1, kWidthSteps, 4},
     {0.1f, 12, 1, 2, kPosStepsInch, 4}},
    {G::WestCapWeldWidth,
     1136,
     "CapWeldWidth",
     714,
     "",
     {0, 150, 10, 1, kWidthSteps, 2},
     {0, 6, 0.4f, 2, kWidthStepsInch, 2}},
    {G::WestRootWeldWidth,
     1138,
     "RootWeldWidth",
     716,
     "",
     {0, 150, 10, 1, kWidthSteps, 2},
     {0, 6, 0.4f, 2, kWidthStepsInch, 2}},
    {G::WestCapOffset,
     1140,
     "CapOffset",
     718,
     "",
     {-10, 80, 10, 1, kOffsetSteps, 3},
     {-0.4f, 3.2f, 0.5f, 2, kOffsetStepsInch, 3}},
    {G::WestRootOffset,
     1142,
     "RootOffset",
     720,
     "",
     {-10, 30, 10, 1, kOffsetSteps, 3},
     {-0.4f, 1.2f, 0.5f, 2, kOffsetStepsInch, 3}},
    {G::WestBevelT,
     1146,
     "BevelT",
     -1,
     "T",
     {1, 200, 4, 1, kBevelSteps, 3},
     {0.039f, 8, 0.157f, 3, kBevelStepsInch, 3}},
    {G::WestBevelN, 1144, "BevelN", -1, "N", {0, 200, 17, 1, kBevelSteps, 3}, {0, 8, 0.67f, 3, kBevelStepsInch, 3}},
    {G::WestBevelC,
     1148,
     "BevelC",
     -1,
     "C",
     {1, 200, 4, 1, kBevelSteps, 2},
     {0.039f, 8, 0.157f, 3, kBevelStepsInch, 2}},
    {G::WestBevelG, 1150, "BevelG", -1, "G", {0, 200, 17, 1, kBevelSteps, 2}, {0, 8, 0.67f, 3, kBevelStepsInch, 2}},
    {G::WestBevelAlpha, 1152, "BevelAlpha", -1, "α", Angle(60, 4), Angle(60, 4), true},
    {G::WestBevelBeta, 1154, "BevelBeta", -1, "β", Angle(45, 5), Angle(45, 5), true},
    {G::WestBevelGamma, 1156, "BevelGamma", -1, "γ", Angle(45, 5), Angle(45, 5), true},
    {G::WestBevelTheta, 1158, "BevelTheta", -1, "θ", Angle(60, 10), Angle(60, 10), true},
    {G::WestHazOffset,
     1160,
     "HazOffset",
     722,
     "",
     {0, 50, 20, 1, kOffsetSteps, 3},
     {0, 2, 0.75f, 2, kOffsetStepsInch, 3}},
};

constexpr std::pair<WeldValue, int> CommonPlaces[] = {
    {WeldValue::ProbePos, G::ProbePos}, {WeldValue::SidesSpace, G::SidesSpace}, {WeldValue::HighLow, G::HighLow},
    {WeldValue::ExtendedROI, G::ExtendedROI},
};
constexpr std::pair<WeldValue, int> WestPlaces[] = {
    {WeldValue::Thickness, G::WestThickness}, {WeldValue::CapWidth, G::WestCapWeldWidth}, {WeldValue::RootWidth, G::WestRootWeldWidth},
{WeldValue::CapOffset, G::WestCapOffset}, {WeldValue::RootOffset, G::WestRootOffset}, {WeldValue::BevelT, G::WestBevelT}, {WeldValue::BevelN, G::WestBevelN}, {WeldValue::BevelC, G::WestBevelC}, {WeldValue::BevelG, G::WestBevelG}, {WeldValue::BevelAlpha, G::WestBevelAlpha}, {WeldValue::BevelBeta, G::WestBevelBeta}, {WeldValue::BevelGamma, G::WestBevelGamma}, {WeldValue::BevelTheta, G::WestBevelTheta}, {WeldValue::HazOffset, G::WestHazOffset}, 
};

constexpr int kProbePlaceId = 1106;
constexpr double kMinRoom = 20;  // mm beside the weld that a view always shows

Vector3D Point(double x, double y) {
    return {static_cast<float>(x), static_cast<float>(y), 0};
}

}  // namespace

// Distances from the centre line where the faces of one plate's bevel meet, and the heights of these corners.
struct CGeoMavronAsym::BevelShape {
    double bottom, lower, land, upper, top;
    double lowerHeight, landFrom, landTo, upperHeight;
};

void CGeoMavronAsym::SetDefaults() {
    const bool metric = GetOwner()->IsMetric();
    CreateItems(ItemCount);
    for (const GeometryItem& item : kCommonItems) DefineItem(MakeGeometryDefinition(item, metric));
    DefineItem({.index = ProbePlace,
                .id = kProbePlaceId,
                .name = "ProbePlace",
                .kind = ParamChoice,
                .label = 724,
                .choices = {LangText(Text::WestPlate), LangText(Text::EastPlate)},
                .wrap = true});
    DefineItem(MakeBevelSwitch(BevelOn), true);
    for (const GeometryItem& item : kPlateItems) {
        for (const Plate plate : BothPlates) {
            PARAM_DEFINITION definition = MakeGeometryDefinition(item, metric);
            definition.index = static_cast<int16_t>(Of(plate, item.index));
            definition.id = static_cast<int16_t>(item.id + static_cast<int>(plate));
            definition.name.prepend(plate == West ? "West" : "East");
            if (item.label > 0) definition.label += static_cast<int>(plate);
            DefineItem(definition);
        }
    }
    DefineItem(MakeGeometryDefinition(ExtendedROIItem(ExtendedROI), metric));
}

double CGeoMavronAsym::Unit() const {
    return GetOwner()->GetUnitLength();
}

std::optional<int> CGeoMavronAsym::FindItem(WeldValue value, Plate plate) const {
    for (const auto& [name, index] : CommonPlaces)
        if (name == value) return index;
    for (const auto& [name, index] : WestPlaces)
        if (name == value) return Of(plate, index);
    return {};
}

float CGeoMavronAsym::GetProbeToCentre() const {
    return GetValue(ProbePos) + PlateValue(ProbesPlate(), WestCapWeldWidth);
}

// ---------------------------------------------------------------------------------------------- changes

void CGeoMavronAsym::OnValueSet(WeldValue value, Plate plate) {
    if (value == WeldValue::Thickness && plate == ProbesPlate()) HandThicknessToLaw();
}

bool CGeoMavronAsym::SetProbePlate(Plate plate) {
    SetItemValue(ProbePlace, plate == East);
    HandThicknessToLaw();
    return true;
}

// Otherwise all reflections would be drawn and timed for the other plate.
void CGeoMavronAsym::HandThicknessToLaw() {
    GetOwner()->GetFocalLaw()->SetThickness(PlateValue(ProbesPlate(), WestThickness), true);
}

void CGeoMavronAsym::OnAfterStep(int index) {
    for (const Plate plate : BothPlates) LimitBevelHeights(plate, PlateValue(plate, WestThickness));
    RebuildShapes();
    if (index == ProbePlace || index == Of(ProbesPlate(), WestThickness)) HandThicknessToLaw();
}

void CGeoMavronAsym::Update(bool) {
    ApplyLimits();
    RebuildShapes();
    CheckBevel();
    HandThicknessToLaw();
    OnParameterChanged(kProbePlaceId);
}

// A bevel that doesn't fit the weld is switched off.
void CGeoMavronAsym::CheckBevel() {
    if (!IsBevelValid()) SetBevelOn(false);
}

// Each value is limited once, after those that its limits depend on.
void CGeoMavronAsym::ApplyLimits() {
    for (const int index : {WestThickness, SidesSpace, ExtendedROI}) Limit(index);
    const float west = GetValue(WestThickness);
    const CPulrecParam& east = *GetItem(EastThickness);
    Limit(EastThickness, std::max(west / 8, east.GetDefinedMin()), std::min(west * 8, east.GetDefinedMax()));
    const float thicker = std::max(west, east.GetValue());
    Limit(HighLow, -thicker, thicker);
    for (const Plate plate : BothPlates) LimitPlate(plate);

    const float overWeld = GetValue(WestCapWeldWidth) + GetValue(EastCapWeldWidth) + GetOwner()->GetProbe()->GetW1();
    Limit(ProbePos, MayStandOnWeld() ? -overWeld : 0);
}

void CGeoMavronAsym::LimitPlate(Plate plate) {
    const bool metric = GetOwner()->IsMetric();
    const float mostOffset = metric ? 30 : 1.2f;
    const float besideBevel = metric ? 50 : 2;
    const float thickness = PlateValue(plate, WestThickness);
    for (const int item : {WestBevelAlpha, WestBevelBeta, WestBevelGamma, WestBevelTheta, WestHazOffset})
        Limit(Of(plate, item));
    LimitBevelHeights(plate, thickness);

    // A surface that lies behind the other plate's may be filled up to that one and beyond it.
    const float side = plate == West ? -1 : 1;
    const float capStep = side * GetValue(HighLow);
    const float rootStep = -side * (GetValue(HighLow) + GetValue(EastThickness) - GetValue(WestThickness));
    Limit(Of(plate, WestCapOffset), -thickness / 2, mostOffset + std::max(capStep, 0.0f));
    Limit(Of(plate, WestRootOffset), -thickness / 2, mostOffset + std::max(rootStep, 0.0f));

    // A face that leans over the centre line opens nothing.
    const BevelShape bevel = MeasureBevel(plate, 1);
    const auto widest = [&](double opening) {
        return IsBevelOn() ? std::optional(std::max(static_cast<float>(opening), 0.0f) + besideBevel) : std::nullopt;
    };
    Limit(Of(plate, WestCapWeldWidth), {}, widest(bevel.top));
    Limit(Of(plate, WestRootWeldWidth), {}, widest(bevel.bottom));
}

// ---------------------------------------------------------------------------------------------- turning

// With their limits.
void CGeoMavronAsym::SwapItems(int a, int b) {
    const auto take = [this](int index, const CPulrecParam& from) {
        Limit(index, from.GetMin(), from.GetMax());
        GetItem(index)->SetLoadedValue(from.GetValue());
    };
    const CPulrecParam first = *GetItem(a);
    take(a, *GetItem(b));
    take(b, first);
}

void CGeoMavronAsym::FollowTurn() {
    OnAfterStep(ProbePlace);
    CheckBevel();
}

void CGeoMavronAsym::SwapSides() {
    const float west = GetValue(WestThickness);
    GetItem(WestThickness)->SetLoadedValue(GetValue(EastThickness));
    GetItem(EastThickness)->SetLoadedValue(west);
    for (int item = WestCapWeldWidth; item <= WestBevelTheta; ++item) {
        if (item < WestBevelT || IsBevelOn()) SwapItems(item, Of(East, item));
    }
    GetItem(HighLow)->SetLoadedValue(-GetValue(HighLow));
    SetItemValue(ProbePlace, ProbesPlate() == West);
    FollowTurn();
}

void CGeoMavronAsym::FlipVertical() {
    for (const Plate plate : BothPlates) {
        SwapItems(Of(plate, WestCapOffset), Of(plate, WestRootOffset));
        SwapItems(Of(plate, WestCapWeldWidth), Of(plate, WestRootWeldWidth));
        if (IsBevelOn()) FlipBevel(plate);
    }
    SetItemValue(HighLow, GetValue(WestThickness) - GetValue(EastThickness) - GetValue(HighLow));
    FollowTurn();
}

void CGeoMavronAsym::FlipBevel(Plate plate) {
    const auto value = [&](int westItem) { return PlateValue(plate, westItem); };
    const float thickness = value(WestThickness);
    const std::pair<int, float> flipped[] = {
        {WestBevelG, thickness - value(WestBevelN)}, {WestBevelC, thickness - value(WestBevelT)},
        {WestBevelT, thickness - value(WestBevelC)}, {WestBevelN, thickness - value(WestBevelG)},
        {WestBevelAlpha, value(WestBevelTheta)},     {WestBevelBeta, value(WestBevelGamma)},
        {WestBevelGamma, value(WestBevelBeta)},      {WestBevelTheta, value(WestBevelAlpha)}};
    for (const auto& [item, to] : flipped) GetItem(Of(plate, item))->SetLoadedValue(to);
}

// ---------------------------------------------------------------------------------------------- shape

CGeoMavronAsym::BevelShape CGeoMavronAsym::MeasureBevel(Plate plate, double unit) const {
    const auto length = [&](int westItem) { return PlateValue(plate, westItem) * unit; };
    const auto slope = [&](int westItem) { return std::tan(ToRadians(PlateValue(plate, westItem))); };
    BevelShape shape;
    shape.lowerHeight = length(WestBevelG);
    shape.landFrom = length(WestBevelC);
    shape.landTo = length(WestBevelT);
    shape.upperHeight = length(WestBevelN);
    shape.land = GetValue(SidesSpace) * unit / 2;
    shape.lower = shape.land + (shape.landFrom - shape.lowerHeight) * slope(WestBevelGamma);
    shape.bottom = shape.lower + shape.lowerHeight * slope(WestBevelTheta);
    shape.upper = shape.land + (shape.upperHeight - shape.landTo) * slope(WestBevelBeta);
    shape.top = shape.upper + (length(WestThickness) - shape.upperHeight) * slope(WestBevelAlpha);
    return shape;
}

void CGeoMavronAsym::RebuildShapes() {
    for (const Plate plate : BothPlates) {
        BuildOutline(plate);
        BuildProfilePoints(plate);
    }
}

void CGeoMavronAsym::BuildProfilePoints(Plate plate) {
    const BevelShape s = MeasureBevel(plate, Unit());
    const int side = plate == West ? -1 : 1;
    const double thickness = PlateValue(plate, WestThickness) * Unit();
    const double bottom = -thickness - (plate == East ? GetValue(HighLow) * Unit() : 0);
    m_profiles[static_cast<size_t>(plate)] = {Point(side * s.bottom, bottom),
                                              Point(side * s.lower, bottom + s.lowerHeight),
                                              Point(side * s.land, bottom + s.landFrom),
                                              Point(side * s.land, bottom + s.landTo),
                                              Point(side * s.upper, bottom + s.upperHeight),
                                              Point(side * s.top, bottom + thickness)};
}

void CGeoMavronAsym::BuildOutline(Plate plate) {
    const auto length = [&](int westItem) { return PlateValue(plate, westItem) * Unit(); };
    const int side = plate == West ? -1 : 1;
    const double surface = plate == West ? 0 : -GetValue(HighLow) * Unit();
    const double back = surface - length(WestThickness);
    const double cap = side * length(WestCapWeldWidth);
    const double root = side * length(WestRootWeldWidth);
    const size_t p = static_cast<size_t>(plate);
    m_corners[p] = Point(cap, surface);
    m_corners[2 + p] = Point(root, back);
    m_corners[4 + p] = Point(cap, surface + length(WestCapOffset));
    m_corners[6 + p] = Point(root, back - length(WestRootOffset));
}

bool CGeoMavronAsym::IsBevelValid() const {
    if (!IsBevelOn()) return true;
    constexpr float kFar = 1000;  // the plates go on
    constexpr float kTolerance = 0.1f;
    const auto& c = m_corners;
    const auto line = [&](size_t edge, size_t end) {
        return std::vector<Vector3D>{{c[edge].x - kFar, c[edge].y},        c[edge], c[end], c[end + 1], c[edge + 1],
                                     {c[edge + 1].x + kFar, c[edge + 1].y}};
    };
    const auto points = [](const std::array<Vector3D, 6>& profile) {
        return std::vector<Vector3D>(profile.begin(), profile.end());
    };
    const std::vector<Vector3D> polylines[] = {line(0, 4), line(2, 6), points(m_profiles[0]),
                                               points(m_profiles[1])};
    if (PolylinesCross(polylines)) return false;

    for (const Plate plate : BothPlates) {
        const size_t p = static_cast<size_t>(plate);
        const float side = plate == West ? -1 : 1;
        const auto& profile = m_profiles[p];
        const Vector3D &cap = c[p], &root = c[2 + p], &capTop = c[4 + p], &rootBottom = c[6 + p];
        if (side * (profile[5].x - cap.x) > kTolerance || side * (profile[0].x - root.x) > kTolerance) return false;
        // Where cap or root is hollow, no part of the plate may stand out between the weld's edges.
        for (const Vector3D& point : profile) {
            const bool insideCap = side * (cap.x - point.x) > kTolerance;
            const bool insideRoot = side * (root.x - point.x) > kTolerance;
            if (PlateValue(plate, WestCapOffset) < 0 && insideCap && point.y > capTop.y + kTolerance) return false;
            if (PlateValue(plate, WestRootOffset) < 0 && insideRoot && point.y < rootBottom.y - kTolerance)
                return false;
        }
    }
    return true;
}

std::optional<WeldExtent> CGeoMavronAsym::GetTwoSidedViewExtent(std::optional<float> probePos) const {
    const ScanSetup& setup = *GetOwner();
    const double room =
        setup.IsReviewCopy() ? kMinRoom : (probePos.value_or(GetProbePos()) + setup.GetProbe()->GetW2()) * Unit();
    const auto reach = [&](Plate plate) {
        const auto length = [&](int westItem) { return PlateValue(plate, westItem) * Unit(); };
        const double cap = length(WestCapWeldWidth), root = length(WestRootWeldWidth);
        return std::max({std::max(cap, root) + std::max(length(WestHazOffset), kMinRoom), root, cap + room});
    };
    const auto& c = m_corners;
    return WeldExtent{Point(-reach(West), std::max({c[0].y, c[1].y, c[4].y, c[5].y})),
Point(reach(East), std::min({c[2].y, c[3].y, c[6].y, c[7].y}))};
}
