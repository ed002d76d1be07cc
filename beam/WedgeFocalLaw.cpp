#include "beam/WedgeFocalLaw.h"

#include <algorithm>
#include <cmath>

#include "base/LDBReader.h"
#include "beam/PlaneGeometry.h"
#include "setup/ScanSetup.h"

namespace {

constexpr float kTofdDepth = 0.7f;  // mm: a pair's beam is aimed just below the surface
constexpr float kMinSkip = 0.5f;
constexpr float kMaxSkip = 3;

enum TextNumber : int {
    TextMillimetres = 16,
    TextMetresPerSecond = 17,
    TextMicroseconds = 19,
    TextInches = 21,
    TextInchesPerMillisecond = 23,
    TextFocalDepth = 199,
    TextFocalDistance = 378
};

}  // namespace

// ---------------------------------------------------------------------------------------------- items

void CWedgeFocalLaw::DefineCommonItems(float maxSkip, float tofdIncidence) {
    const ScanSetup& setup = *GetOwner();
    const bool metric = setup.IsMetric();
    const bool tofd = setup.IsTofdPair();
    const int length = metric ? TextMillimetres : TextInches;
    // The two sides share everything but place, id, name and label.
    const auto define = [this](PARAM_DEFINITION item, int SideItems::*which, std::array<int, 2> ids,
                               std::array<int, 2> labels, const QString& name) {
        for (const int side : {Emitting, Receiving}) {
            const size_t s = static_cast<size_t>(side);
            item.index = static_cast<int16_t>(Of(side).*which);
            item.id = static_cast<int16_t>(ids[s]);
            item.label = labels[s];
            item.name = (side == Emitting ? "Emit" : "Rcv") + name;
            DefineItem(item);
        }
    };

    const PARAM_DEFINITION element{.minimum = 1, .maximum = 64, .defaultValue = 1, .decimals = 1, .steps = {1}};
    define(element, &SideItems::start, {1071, 1028}, {151, 151}, "Start");

    PARAM_DEFINITION aperture = element;
    if (tofd) aperture.defaultValue = static_cast<float>(setup.GetProbe()->GetNumOfElem());
    define(aperture, &SideItems::aperture, {1063, 1020}, {195, 195}, "Aperture");

    define({.unit = 92,
            .minimum = tofd ? 35.0f : 10.0f,
            .maximum = 87,
            .defaultValue = tofd ? tofdIncidence : 35,
            .decimals = 2,
            .steps = {0.01f, 0.1f, 0.5f, 1, 2, 5},
            .defaultStep = 3},
           &SideItems::incidence, {1067, 1024}, {197, 197}, "Incidence");

    PARAM_DEFINITION depth{.unit = length, .maximum = 500, .defaultValue = 10, .decimals = 2, .defaultStep = 2};
    depth.steps = {0.1f, 0.5f, 1, 5, 10};
    if (!metric) {
        depth.maximum = 20;
        depth.defaultValue = 0.5f;
        depth.decimals = 3;
        depth.steps = {0.01f, 0.02f, 0.1f, 0.2f, 1};
    }
    define(depth, &SideItems::focalDepth, {1066, 1023}, {TextFocalDepth, TextFocalDepth}, "FocalDepth");

    define({.minimum = kMinSkip, .maximum = maxSkip, .defaultValue = 1, .decimals = 1, .steps = {0.5f}},
           &SideItems::skip, {1070, 1027}, {202, 201}, "Skip");

    PARAM_DEFINITION delay{.index = static_cast<int16_t>(m_items.probeDelay), .id = 1049, .name = "ProbeDelay"};
    delay.label = 42;
    delay.unit = TextMicroseconds;
    delay.maximum = 70;
    delay.decimals = 2;
    if (tofd) {
        delay.steps = {0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1, 2, 5, 10};
        delay.defaultStep = 3;
    }
    DefineItem(delay);

    DefineItem({.index = static_cast<int16_t>(m_items.pulserMode),
                .id = CPulrec::IdPulserMode,
                .name = "PulserMode",
                .kind = ParamChoice,
                .label = 32,
                .choices = {LangText(Text::Single), LangText(Text::Dual)},
                .wrap = true});

    PARAM_DEFINITION thickness{.index = static_cast<int16_t>(m_items.thickness), .id = 1078, .name = "Thickness"};
    thickness.label = 112;
    thickness.unit = length;
    thickness.minimum = metric ? 2.8f : 0.1f;
    thickness.maximum = depth.maximum;
    thickness.defaultValue = depth.defaultValue;
    thickness.decimals = depth.decimals;
    thickness.steps = metric ? std::vector<float>{0.1f, 0.5f, 1, 2, 5, 10, 20, 50}
                             : std::vector<float>{0.005f, 0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1, 2};
    thickness.defaultStep = 4;
    DefineItem(thickness);
}

PARAM_DEFINITION CWedgeFocalLaw::VelocityDefinition() const {
    const ScanSetup& setup = *GetOwner();
    const bool longitudinal = setup.IsCoupling() || setup.IsTofdPair();
    PARAM_DEFINITION velocity{.index = static_cast<int16_t>(m_items.velocity), .id = 1081, .name = "USVelocity"};
    velocity.label = 35;
    if (setup.IsMetric()) {
        velocity.unit = TextMetresPerSecond;
        velocity.minimum = 300;
        velocity.maximum = 20000;
        velocity.defaultValue = longitudinal ? 5890 : 3255;
        velocity.steps = {1, 2, 5, 10, 20, 50, 100, 200, 500, 1000};
    } else {
        velocity.unit = TextInchesPerMillisecond;
        velocity.minimum = 11.8f;
        velocity.maximum = 787.4f;
        velocity.defaultValue = longitudinal ? 231.9f : 128.1f;
        velocity.decimals = 1;
        velocity.steps = {0.1f, 0.2f, 0.5f, 1, 2, 5, 10, 20, 50};
    }
    velocity.defaultStep = 3;
    return velocity;
}

// ---------------------------------------------------------------------------------------------- reading for the solver

double CWedgeFocalLaw::Millimetres(float value) const {
    return value * GetOwner()->GetUnitLength();
}

int CWedgeFocalLaw::GetLegs(int side) const {
    return RoundHalfAway(GetValue(Of(side).skip) / 0.5);
}

bool CWedgeFocalLaw::IsTofdBeam() const {
    return GetOwner()->IsTofdPair();
}

const CProbeInc& CWedgeFocalLaw::ProbeOf(int side) const {
    return *GetOwner()->GetProbe(side == Receiving ? SecondProbe : FirstProbe);
}

WedgeProbe CWedgeFocalLaw::ReadProbe(int side) const {
    const CProbeInc& probe = ProbeOf(side);
    WedgeProbe result;
    result.elementCount = std::clamp(probe.GetNumOfElem(), 0, kMaxElements);
    for (int i = 0; i < result.elementCount; ++i) {
        result.elements[static_cast<size_t>(i)] = {probe.GetElementX(i), probe.GetElementZ(i)};
    }
    result.wedgeVelocity = Millimetres(probe.GetWedgeVel());
    result.wedgeLength = Millimetres(probe.GetW2());
    result.flipped = probe.GetFlipElements();
    return result;
}

BeamSide CWedgeFocalLaw::ReadSide(int side) const {
    const SideItems& items = Of(side);
    BeamSide result;
    result.start = GetIntValue(items.start);
    result.aperture = GetIntValue(items.aperture);
    result.focalDepth = IsTofdBeam() ? kTofdDepth : Millimetres(GetValue(items.focalDepth));
    result.incidence = GetValue(items.incidence);
    result.legs = GetLegs(side);
    result.shortRay = IsTofdBeam() && side == Emitting;
    return result;
}

void CWedgeFocalLaw::RefreshAngles() {
    for (const int side : {Emitting, Receiving}) {
        const double angle = ToRadians(GetValue(Of(side).incidence));
        m_sides[static_cast<size_t>(side)].sine = std::sin(angle);
        m_sides[static_cast<size_t>(side)].cosine = std::cos(angle);
    }
}

// ---------------------------------------------------------------------------------------------- computation

void CWedgeFocalLaw::Recalculate() {
    if (IsRecalcSuspended()) return;
    RefreshAngles();
    ClearResults();
    if (!Compute()) ClearResults();
    GetOwner()->GetPulrec()->UpdateSampling();
    GetOwner()->GetPulrec()->UpdateTiming();
    TellMeasure();
}

// False: the values allow no beam, nothing may fire.
bool CWedgeFocalLaw::Compute() {
    const double protector = ProbeOf(Emitting).GetProtectorDelay();
    const auto inWedge = [](const SideLaw& law) { return law.wedgeTime + law.delaySpread / 2; };

    const SideLaw emitting = Solve(ReadProbe(Emitting), ReadSide(Emitting));
    const bool onlyReceives = !ReceivesAsItEmits() && GetEmitAperture() < 1;
    if (!std::isfinite(protector) || (!emitting.valid && !onlyReceives)) return false;
    double delay = emitting.valid ? protector + inWedge(emitting) : 0;
    m_materialPath = static_cast<float>(emitting.materialPath);
    m_legLengths = emitting.legLengths;

    if (ReceivesAsItEmits()) {
        delay = 2 * delay - protector;  // there is one protector, passed both ways
        m_sides[Receiving].delays = emitting.delays;
    } else {
        const SideLaw receiving = Solve(ReadProbe(Receiving), ReadSide(Receiving));
        delay += inWedge(receiving);
        m_materialPath += static_cast<float>(receiving.materialPath);
        Store(Receiving, receiving);
    }
    Store(Emitting, emitting);
    if (!IsTofdBeam()) StoreProbeDelay(delay);
    return true;
}

void CWedgeFocalLaw::Store(int side, const SideLaw& law) {
    LawSide& to = m_sides[static_cast<size_t>(side)];
    to.delays = law.delays;
    to.centre = law.ray;
    to.edge1 = law.edgeRay1;
    to.edge2 = law.edgeRay2;
}

void CWedgeFocalLaw::ClearResults() {
    for (LawSide& side : m_sides) {
        side.delays.fill(-1);
        side.centre.clear();
        side.edge1.clear();
        side.edge2.clear();
    }
    m_legLengths.clear();
    m_materialPath = 0;
}

void CWedgeFocalLaw::StoreProbeDelay(double delay) {
    ForceItemValue(m_items.probeDelay, static_cast<float>(delay));
    CPulrec* pulrec = GetOwner()->GetPulrec();
    if (pulrec->GetIntValue(CPulrec::AttDisp) != 0) pulrec->SetDisplayDelay(GetProbeDelay(), false);
}

void CWedgeFocalLaw::UpdateRayPath(bool rebuild) {
    ScanSetup& setup = *GetOwner();
    CRaysManager* rays = setup.GetRaysManager();
    RefreshAngles();
    if (rebuild) {
        m_contour.Clear();
        BuildPartContour(m_contour);
    }
    RayPath path;
    const BeamSide side = ReadSide(Emitting);
    if (const auto entry = FindEntry(ReadProbe(Emitting), side)) path = TracePath(m_contour, *entry, side);
    rays->SetRayPath(rays->GetCurrentRay(), std::move(path.points), path.total, std::move(path.legLengths));
}

bool CWedgeFocalLaw::IsBeamValid(bool entryOnly) {
    const auto entersBehindFront = [&](int side) {
        const Path& edge = GetEdgeRay2(side);  // enters nearest to the front
        return edge.size() < 2 || !(Millimetres(ProbeOf(side).GetProbeU()) > edge[1].x);
    };
    bool computed = GetRayPointCount(Emitting) >= 3;
    bool inside = !computed || entersBehindFront(Emitting);
    if (computed && !ReceivesAsItEmits()) {
        computed = GetRayPointCount(Receiving) >= 3;
        inside = inside && (!computed || entersBehindFront(Receiving));
    }
    return inside && (computed || entryOnly);
}

// ---------------------------------------------------------------------------------------------- setters

int CWedgeFocalLaw::TwinOf(int index) const {
    for (const int side : {Emitting, Receiving}) {
        for (const auto item : {&SideItems::start, &SideItems::aperture, &SideItems::focalDepth, &SideItems::incidence,
                                &SideItems::skip}) {
            if (Of(side).*item == index) return Of(1 - side).*item;
        }
    }
    return -1;
}

void CWedgeFocalLaw::Mirror(int index) {
    const int twin = TwinOf(index);
    if (twin >= 0 && IsSinglePulser()) ForceItemValue(twin, GetValue(index));
}

void CWedgeFocalLaw::SetAndMirror(int index, float value) {
    ForceItemValue(index, value);
    Mirror(index);
}

void CWedgeFocalLaw::ReceiveLikeEmitting() {
    const SideItems& s = Of(Emitting);
    for (const int index : {s.aperture, s.start, s.incidence, s.focalDepth, s.skip}) Mirror(index);
}

void CWedgeFocalLaw::Follow(int index, bool apply) {
    if (!apply) return;
    Mirror(index);
    Recalculate();
}

// Start and aperture must leave room for each other on the probe.
float CWedgeFocalLaw::LimitToProbe(int side, int value, int otherItem) const {
    return static_cast<float>(std::min(value, ProbeOf(side).GetNumOfElem() + 1 - GetIntValue(otherItem)));
}

void CWedgeFocalLaw::SetStart(int side, int value, bool apply) {
    const SideItems& items = Of(side);
    ForceItemValue(items.start, apply ? LimitToProbe(side, value, items.aperture) : static_cast<float>(value));
    Follow(items.start, apply);
}

void CWedgeFocalLaw::SetAperture(int side, int value, bool apply) {
    const SideItems& items = Of(side);
    ForceItemValue(items.aperture, apply ? LimitToProbe(side, value, items.start) : static_cast<float>(value));
    if (apply) Mirror(items.start);
    Follow(items.aperture, apply);
}

float CWedgeFocalLaw::LimitDepth(float value) const {
    const float most = UsesThickness() ? GetThickness() : GetOwner()->IsMetric() ? 500.0f : 20.0f;
    return value > 0 ? std::min(value, most) : 0;
}

void CWedgeFocalLaw::SetFocalDepth(int side, float value, bool apply) {
    ForceItemValue(Of(side).focalDepth, LimitDepth(value));
    Follow(Of(side).focalDepth, apply);
}

void CWedgeFocalLaw::SetIncidence(int side, float value, bool apply) {
    ForceItemValue(Of(side).incidence, value);
    RefreshAngles();
    Follow(Of(side).incidence, apply);
}

void CWedgeFocalLaw::SetSkip(int side, float value, bool apply) {
    ForceItemValue(Of(side).skip, value > kMinSkip ? std::min(value, kMaxSkip) : kMinSkip);
    Follow(Of(side).skip, apply);
}

void CWedgeFocalLaw::SetProbeDelay(float value, bool apply) {
    ForceItemValue(m_items.probeDelay, value);
    if (!apply) return;
    TellMeasure();
    if (!GetOwner()->IsReviewCopy()) Unfreeze();
}

void CWedgeFocalLaw::SetPulserMode(int value, bool apply) {
    ForceItemValue(m_items.pulserMode, static_cast<float>(value));
    if (!apply) return;
    ReceiveLikeEmitting();
    Recalculate();
}

void CWedgeFocalLaw::SetThickness(float value, bool apply) {
    ForceItemValue(m_items.thickness, value);
    if (!apply || !UsesThickness()) return;  // a distance along the beam may be longer than the part is thick
    for (const int side : {Emitting, Receiving}) {
        const int depth = Of(side).focalDepth;
        if (value < GetValue(depth)) SetAndMirror(depth, LimitDepth(value));
    }
    Recalculate();
}

void CWedgeFocalLaw::SetUSVelocity(float value, bool apply) {
    ForceItemValue(m_items.velocity, value);
    if (apply) Recalculate();
}

void CWedgeFocalLaw::EnableThickness(bool on) {
    const SideItems& emitting = Of(Emitting);
    const SideItems& receiving = Of(Receiving);
    for (const int index : {m_items.thickness, emitting.skip, receiving.skip}) {
        if (CPulrecParam* item = GetItem(index)) item->Enable(on);
    }
    for (const int index : {emitting.focalDepth, receiving.focalDepth}) {
        CPulrecParam* item = GetItem(index);
        if (!item) continue;
        item->SetLabel(static_cast<Text>(on ? TextFocalDepth : TextFocalDistance));
        item->SetLoadedValue(item->GetValue());  // its control shows the label anew
    }
}

void CWedgeFocalLaw::PullDepthsToThickness() {
    for (const int side : {Emitting, Receiving}) {
        const int depth = Of(side).focalDepth;
        // On the way down the focus goes to the back wall, on the way up to the surface.
        if (GetValue(depth) > GetThickness()) ForceItemValue(depth, GetLegs(side) % 2 ? GetThickness() : 0);
    }
}

// ---------------------------------------------------------------------------------------------- the operator's steps

bool CWedgeFocalLaw::OnBeforeIncrease(int index) {
    if (CBaseFocalLaw2D::OnBeforeIncrease(index)) return true;
    for (const int side : {Emitting, Receiving}) {
        const SideItems& items = Of(side);
        if (index != items.start && index != items.aperture) continue;
        return ProbeOf(side).GetNumOfElem() - GetIntValue(items.aperture) < GetIntValue(items.start);
    }
    return false;
}

void CWedgeFocalLaw::OnAfterStep(int index, float oldValue, bool up) {
    GetOwner()->TakeChanged();  // the flag speaks of the present step only
    if (index == m_items.probeDelay) {
        // Rewritten by the next computation.
    } else if (index == m_items.pulserMode) {
        ReceiveLikeEmitting();
        GetOwner()->GetMeasure()->SetMeasValue(0, true);
        Unfreeze();
    } else if (index == m_items.thickness) {
        StepThickness(oldValue, up);
    } else if (index == m_items.velocity) {
        StepVelocity(index, oldValue, up);
    } else if (index == Of(Emitting).aperture || index == Of(Receiving).aperture) {
        StepAperture(index == Of(Emitting).aperture ? Emitting : Receiving, oldValue, up);
    } else if (index == Of(Emitting).start || index == Of(Receiving).start) {
        const int side = index == Of(Emitting).start ? Emitting : Receiving;
        ForceItemValue(index, LimitToProbe(side, GetIntValue(index), Of(side).aperture));  // it may have been typed
        StepBeamValue(index, oldValue, up != ProbeOf(side).GetFlipElements());  // towards the front
    } else if (TwinOf(index) >= 0) {
        StepBeamValue(index, oldValue, up);
        if (index == Of(Emitting).skip || index == Of(Receiving).skip) UpdateWeld();
    } else {
        OnOwnItemStep(index, oldValue, up);
    }
    TellMeasure();
}

void CWedgeFocalLaw::StepThickness(float oldValue, bool up) {
    if (up) {
        if (!IsThicknessPossible()) ForceItemValue(m_items.thickness, oldValue);
        Check(m_items.thickness, oldValue);
    }
    // Between two plates it is the probe's plate that the operator means; else that would take the step back.
    CGeometryColl* weld = GetOwner()->GetGeometry();
    if (const auto plate = weld ? weld->GetProbePlate() : std::nullopt) weld->Set(WeldValue::Thickness, GetThickness(), *plate);
    UpdateWeld();
    if (UsesThickness()) Unfreeze();
}

void CWedgeFocalLaw::UpdateWeld() {
    if (CGeometryColl* weld = GetOwner()->GetGeometry()) weld->Update(true);
}

void CWedgeFocalLaw::StepBeamValue(int index, float oldValue, bool check) {
    if (index == Of(Emitting).focalDepth || index == Of(Receiving).focalDepth) {
        ForceItemValue(index, LimitDepth(GetValue(index)));
    }
    Mirror(index);
    RefreshAngles();
    if (check) Check(index, oldValue);
    Unfreeze();
}

void CWedgeFocalLaw::StepVelocity(int index, float oldValue, bool up) {
    if (!up) Check(index, oldValue);
    GetOwner()->GetPulrec()->LimitRange();
    Unfreeze();
}

// The aperture grows and shrinks at both ends in turn.
void CWedgeFocalLaw::StepAperture(int side, float oldValue, bool up) {
    const SideItems& items = Of(side);
    ForceItemValue(items.aperture, LimitToProbe(side, GetIntValue(items.aperture), items.start));  // it may be typed
    const int aperture = GetIntValue(items.aperture);
    const int start = GetIntValue(items.start);
    const bool moves = (aperture > 1 && aperture % 2 == 0) || start + aperture > ProbeOf(side).GetNumOfElem();
    Mirror(items.aperture);
    if (!up && !ProbeOf(side).GetFlipElements()) {
        if (moves) SetAndMirror(items.start, LimitToProbe(side, start + 1, items.aperture));
    } else {
        GetOwner()->SetChanged();
        if (moves) SetAndMirror(items.start, start - 1);
        Recalculate();
        if (!IsBeamValid(true)) {
            SetAndMirror(items.aperture, oldValue);
            SetAndMirror(items.start, start);
            Recalculate();
        }
    }
    Unfreeze();
}

void CWedgeFocalLaw::Check(int index, float oldValue) {
    GetOwner()->SetChanged();
    Recalculate();
    if (IsBeamValid(true)) return;
    SetAndMirror(index, oldValue);
    Recalculate();
}

void CWedgeFocalLaw::Unfreeze() {
    GetOwner()->GetPulrec()->Unfreeze();
}

void CWedgeFocalLaw::TellMeasure() {
    GetOwner()->GetMeasure()->UpdateGates(CBaseMeasure::BothGates);
    GetOwner()->GetPulrec()->BuildEnvelope();
}
