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
        for (const Plate plate : {West, East}) {
            PARAM_DEFINITION definition = MakeGeometryDefinition(item, metric);
            definition.index = static_cast<int16_t>(Of(plate, item.index));
            definition.id = static_cast<int16_t>(item.id + plate);
            definition.name.prepend(plate == West ? "West" : "East");
            if (item.label > 0) definition.label += plate;
            DefineItem(definition);
        }
    }
    DefineItem(MakeGeometryDefinition(ExtendedROIItem(ExtendedROI), metric));
}

double CGeoMavronAsym::Unit() const {
    return GetOwner()->GetUnitLength();
}

// ---------------------------------------------------------------------------------------------- changes

void CGeoMavronAsym::SetOutlineValue(int index, float value) {
    SetItemValue(index, value);
    RebuildOutline();
}

void CGeoMavronAsym::SetBevelValue(int index, float value) {
    SetItemValue(index, value);
    UpdateBevelLimits();
    BuildProfilePoints();
}

void CGeoMavronAsym::SetPlateThickness(int index, float value) {
    SetOutlineValue(index, value);
    if (index == Of(GetProbePlace() ? East : West, WestThickness)) HandThicknessToLaw();
}

void CGeoMavronAsym::SetBevelOn(bool on) {
    SetItemValue(BevelOn, on);
    UpdateBevelLimits();
    RebuildOutline();
    BuildProfilePoints();
}

void CGeoMavronAsym::SetProbePlace(int place) {
    SetItemValue(ProbePlace, static_cast<float>(place));
    HandThicknessToLaw();
}

// Otherwise all reflections would be drawn and timed for the other plate.
void CGeoMavronAsym::HandThicknessToLaw() {
    CBaseFocalLaw2D* law = GetOwner()->GetFocalLaw();
    if (law) law->SetThickness(PlateValue(GetProbePlace() ? East : West, WestThickness), true);
}

void CGeoMavronAsym::OnAfterStep(int index) {
    for (const Plate plate : {West, East}) {
        for (const int item : {WestBevelT, WestBevelN, WestBevelC, WestBevelBeta}) {
            if (index == Of(plate, item)) UpdateBevelLimits();
        }
    }
    if (index == SidesSpace) UpdateBevelLimits();
    RebuildOutline();
    BuildProfilePoints();
    if (index == ProbePlace || index == Of(GetProbePlace() ? East : West, WestThickness)) HandThicknessToLaw();
}

void CGeoMavronAsym::Update(bool) {
    ForceItemValue(WestThickness, GetWestThickness());  // the East plate's limits follow from it
    for (int pass = 0; pass < 2; ++pass) {              // and others from values that had to give way themselves
        UpdateBevelLimits();
        UpdateLimits();
        PullIntoLimits();
    }
    SetProbePlace(GetProbePlace());
    RebuildOutline();
    BuildProfilePoints();
    CheckBevel();
    if (CPulrec* pulrec = GetOwner()->GetPulrec()) pulrec->OnParameterChanged(kProbePlaceId);
}

// A bevel that doesn't fit the weld is switched off.
void CGeoMavronAsym::CheckBevel() {
    if (IsBevelOn()) SetBevelOn(IsBevelValid());
}

void CGeoMavronAsym::UpdateLimits() {
    const ScanSetup& setup = *GetOwner();
    const bool metric = setup.IsMetric();
    const float mostOffset = metric ? 30 : 1.2f;
    const float besideBevel = metric ? 50 : 2;
    const auto maximum = [this](int index, float value) { GetItem(index)->SetMax(value, false); };
    const auto minimum = [this](int index, float value) { GetItem(index)->SetMin(value, false); };

    const float west = GetWestThickness();
    GetItem(EastThickness)->SetMax(8 * west, true);
    GetItem(EastThickness)->SetMin(west / 8, true);
    const float east = GetEastThickness();
    minimum(HighLow, -std::max(west, east));
    maximum(HighLow, std::max(west, east));

    // The lower of two surfaces may be filled up to the higher one and beyond it.
    const float step = GetHighLow();
    maximum(WestCapOffset, mostOffset + std::max(-step, 0.0f));
    maximum(EastCapOffset, mostOffset + std::max(step, 0.0f));
    const float rootStep = step + east - west;
    maximum(WestRootOffset, mostOffset + std::max(rootStep, 0.0f));
    maximum(EastRootOffset, mostOffset + std::max(-rootStep, 0.0f));

    for (const Plate plate : {West, East}) {
        const int cap = Of(plate, WestCapWeldWidth);
        const int root = Of(plate, WestRootWeldWidth);
        if (IsBevelOn()) {
            const BevelShape bevel = MeasureBevel(plate, 1);
            maximum(cap, static_cast<float>(bevel.top) + besideBevel);
            maximum(root, static_cast<float>(bevel.bottom) + besideBevel);
        } else {
            for (const int width : {cap, root}) {
                maximum(width, GetItem(width)->GetDefinedMax());
                minimum(width, GetItem(width)->GetDefinedMin());
            }
        }
    }

    // Over a flush, level joint, and on the first leg, the probe may stand anywhere.
    const CBaseFocalLaw2D* law = setup.GetFocalLaw();
    const bool free = law && std::abs(law->GetEmitSkip() - 0.5f) < 0.01f && GetWestCapOffset() < 0.01f &&
                      GetEastCapOffset() < 0.01f && std::abs(step) < 0.01f;
    const float wedge = setup.GetProbe() ? setup.GetProbe()->GetW1() : 0;
    minimum(ProbePos, free ? -(GetWestCapWeldWidth() + GetEastCapWeldWidth() + wedge) : 0);

    for (const int offset : {WestCapOffset, WestRootOffset}) minimum(offset, -west / 2);
    for (const int offset : {EastCapOffset, EastRootOffset}) minimum(offset, -east / 2);
}

// Keeps BevelG <= BevelC <= BevelT <= BevelN <= thickness.
void CGeoMavronAsym::UpdateBevelLimits() {
    for (const Plate plate : {West, East}) {
        const auto item = [&](int westItem) { return GetItem(Of(plate, westItem)); };
        const auto value = [&](int westItem) { return PlateValue(plate, westItem); };
        // Loaded values may lie anywhere.
        for (const int height : {WestBevelN, WestBevelT, WestBevelC, WestBevelG})
            item(height)->SetMin(item(height)->GetDefinedMin(), false);
        item(WestBevelN)->SetMax(value(WestThickness), false);
        for (const int lower : {WestBevelT, WestBevelC, WestBevelG}) item(lower)->SetMax(value(WestBevelN), false);
        item(WestBevelN)->SetMin(value(WestBevelT), false);
        item(WestBevelT)->SetMin(value(WestBevelC), false);
        item(WestBevelC)->SetMax(value(WestBevelT), false);
        item(WestBevelG)->SetMax(value(WestBevelC), false);
        item(WestBevelC)->SetMin(value(WestBevelG), false);
    }
}

void CGeoMavronAsym::SwapParams(int a, int b) {
    struct State {
        float minimum, maximum, value;
    };
    const auto state = [this](int index) {
        const CPulrecParam* item = GetItem(index);
        return State{item->GetMin(), item->GetMax(), item->GetValue()};
    };
    const auto set = [this](int index, const State& to) {
        CPulrecParam* item = GetItem(index);
        item->SetMin(to.minimum, false);
        item->SetMax(to.maximum, false);
        item->SetValue(to.value);
    };
    const State first = state(a);
    set(a, state(b));
    set(b, first);
}

void CGeoMavronAsym::SwapSides() {
    const float west = GetWestThickness();
    GetItem(WestThickness)->SetLoadedValue(GetEastThickness());
    GetItem(EastThickness)->SetLoadedValue(west);
    for (int item = WestCapWeldWidth; item <= WestBevelTheta; ++item) {
        if (item < WestBevelT || IsBevelOn()) SwapParams(item, Of(East, item));
    }
    SetHighLow(-GetHighLow());
    SetProbePlace(GetProbePlace() == 0);
    SetBevelOn(IsBevelOn());
    CheckBevel();
}

void CGeoMavronAsym::FlipVertical() {
    for (const Plate plate : {West, East}) {
        SwapParams(Of(plate, WestCapOffset), Of(plate, WestRootOffset));
        SwapParams(Of(plate, WestCapWeldWidth), Of(plate, WestRootWeldWidth));
    }
    if (IsBevelOn()) {
        FlipBevel(West);
        FlipBevel(East);
    }
    SetHighLow(GetWestThickness() - GetEastThickness() - GetHighLow());
    SetProbePlace(GetProbePlace());
    SetBevelOn(IsBevelOn());
    CheckBevel();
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
    shape.land = GetSidesSpace() * unit / 2;
    shape.lower = shape.land + (shape.landFrom - shape.lowerHeight) * slope(WestBevelGamma);
    shape.bottom = shape.lower + shape.lowerHeight * slope(WestBevelTheta);
    shape.upper = shape.land + (shape.upperHeight - shape.landTo) * slope(WestBevelBeta);
    shape.top = shape.upper + (length(WestThickness) - shape.upperHeight) * slope(WestBevelAlpha);
    return shape;
}

void CGeoMavronAsym::BuildProfilePoints() {
    for (const Plate plate : {West, East}) {
        const BevelShape s = MeasureBevel(plate, Unit());
        const int side = plate == West ? -1 : 1;
        const double thickness = PlateValue(plate, WestThickness) * Unit();
        const double bottom = -thickness - (plate == East ? GetHighLow() * Unit() : 0);
        m_profiles[static_cast<size_t>(plate)] = {Point(side * s.bottom, bottom),
                                                  Point(side * s.lower, bottom + s.lowerHeight),
                                                  Point(side * s.land, bottom + s.landFrom),
                                                  Point(side * s.land, bottom + s.landTo),
                                                  Point(side * s.upper, bottom + s.upperHeight),
                                                  Point(side * s.top, bottom + thickness)};
    }
}

void CGeoMavronAsym::RebuildOutline() {
    for (const Plate plate : {West, East}) {
        const auto length = [&](int westItem) { return PlateValue(plate, westItem) * Unit(); };
        const int side = plate == West ? -1 : 1;
        const double surface = plate == West ? 0 : -GetHighLow() * Unit();
        const double back = surface - length(WestThickness);
        const double cap = side * length(WestCapWeldWidth);
        const double root = side * length(WestRootWeldWidth);
        const size_t p = static_cast<size_t>(plate);
        m_corners[p] = Point(cap, surface);
        m_corners[2 + p] = Point(root, back);
        m_corners[4 + p] = Point(cap, surface + length(WestCapOffset));
        m_corners[6 + p] = Point(root, back - length(WestRootOffset));
    }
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
    const std::vector<Vector3D> polylines[] = {line(0, 4), line(2, 6), points(m_profiles[West]),
                                               points(m_profiles[East])};
    if (PolylinesCross(polylines)) return false;

    for (const Plate plate : {West, East}) {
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

void CGeoMavronAsym::GetTwoSidedViewExtent(Vector3D& leftTop, Vector3D& rightBottom, bool useProbePos,
                                           float probePos) const {
    const CProbeInc* probe = GetOwner()->GetProbe();
    double room = kMinRoom;
    if (!GetOwner()->IsReviewCopy()) {
        room = ((useProbePos ? probePos : GetProbePos()) + (probe ? probe->GetW2() : 0)) * Unit();
    }
    const auto reach = [&](Plate plate) {
        const auto length = [&](int westItem) { return PlateValue(plate, westItem) * Unit(); };
        const double cap = length(WestCapWeldWidth), root = length(WestRootWeldWidth);
        return std::max({std::max(cap, root) + std::max(length(WestHazOffset), kMinRoom), root, cap + room});
    };
    const auto& c = m_corners;
    leftTop = Point(-reach(West), std::max({c[0].y, c[1].y, c[4].y, c[5].y}));
    rightBottom = Point(reach(East), std::min({c[2].y, c[3].y, c[6].y, c[7].y}));
}
