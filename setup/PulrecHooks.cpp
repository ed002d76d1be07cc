// What the pulser-receiver set does around a step of the operator: refuses, jumps over modes that make no sense, and
// keeps everything else consistent with the new value.
#include "setup/Pulrec.h"
#include "setup/ReadoutChoice.h"
#include "setup/ScanSetup.h"

namespace {
constexpr float LeastBand = 0.1f;  // MHz, between the edges of the filter and of the FFT
}

bool CPulrec::StepDacMode(bool up) {
    const int mode = GetIntValue(DacMode);
    if (mode == DacOn && !IsSigned()) SaveCurveGains();
    return JumpTo(DacMode, JumpToDacMode(mode, up, GetIntValue(DacPoints) >= 2, false));
}

bool CPulrec::StepDisplay(bool up) {
    return JumpTo(Display, JumpToDisplay(GetIntValue(Display), up, IsFftAllowed()));
}

bool CPulrec::OnBeforeStep(int index, bool up) {
    if (CParamCollection::OnBeforeStep(index, up)) return true;
    switch (index) {
        case DacCurve:
            return GetIntValue(DacMode) != DacOn || IsSigned() || (!up && GetIntValue(DacCurve) == 1);
        case DacMode:
            return StepDacMode(up);
        case DacPoints:
            return up ? !RecordDacPoint() : UsesDbPerMm();
        case Display:
            return StepDisplay(up);
        default:
            return false;
    }
}

void CPulrec::OnAfterStep(int index, float oldValue, bool) {
    switch (index) {
        case AttDisp:
            if (GetIntValue(AttDisp) != 0) SetDisplayDelay(Law().GetProbeDelay());
            break;
        case DacMode:
            Unfreeze();
            OnDacModeChanged();
            break;
        case DacPoints:
            OnDacPointsChanged(RoundHalfAway(oldValue));
            break;
        case DbPerMm:
            OnDbPerMmChanged(oldValue);
            Unfreeze();
            break;
        case DisplayDelay:
            SetAttDisp(0);
            Unfreeze();
            break;
        case Display:
            OnDisplayChanged(RoundHalfAway(oldValue));
            Unfreeze();
            break;
        case Filter:
            Unfreeze();
            FollowFilter();
            break;
        case FrequencyMax:
        case FrequencyMin:
            Unfreeze();
            KeepBandOpen(index);
            break;
        case Gain:
            OnGainChanged();
            return;  // nothing else depends on it
        case Range:
            Unfreeze();
            OnRangeChanged();
            break;
        case LowFft:
            GetItem(HighFft)->SetMin(GetValue(LowFft) + LeastBand, false);
            break;
        case HighFft:
            GetItem(LowFft)->SetMax(GetValue(HighFft) - LeastBand, false);
            break;
        case FiringLevel:
        case Prf:
        case PulseWidth:
        case Reject:
            Unfreeze();
            break;
        default:
            break;
    }
    Measure().UpdateGates(CBaseMeasure::BothGates);
    BuildEnvelope();
    if (index == DacMode || index == DacPoints || index == DbPerMm || index == Display) ShowDacCurve();
}

// The edge that was stepped gives way.
void CPulrec::KeepBandOpen(int steppedEdge) {
    const float low = GetValue(FrequencyMin), high = GetValue(FrequencyMax);
    if (!(high - low < LeastBand - 0.001f)) return;
    if (steppedEdge == FrequencyMax)
        SetFrequencyMax(low + LeastBand);
    else
        SetFrequencyMin(high - LeastBand);
}

void CPulrec::OnDacModeChanged() {
    const int mode = GetIntValue(DacMode);
    if (mode != DacOn && Measure().GetIntValue(CBaseMeasure::MeasValue) >= AboveCurveA) Measure().SetMeasValue(0);
    if (mode == DacOn && !IsSigned()) RestoreCurveGains();
    if (mode == DacTcg && GetIntValue(Display) == DisplayFft) {
        SetDisplay(DisplayFull);
        OnDisplayChanged(DisplayFft);
    }
    FollowDacMode();
}

void CPulrec::OnDacPointsChanged(int oldCount) {
    // Not more than the one point that was recorded.
    if (GetIntValue(DacPoints) > oldCount + 1) SetItemValue(DacPoints, static_cast<float>(oldCount + 1));
    const int count = GetIntValue(DacPoints);
    if (count == oldCount) return;
    Unfreeze();
    if ((count < 2) != (oldCount < 2)) ResetCurveGains();
    FollowDacMode();
}

void CPulrec::OnDbPerMmChanged(float oldValue) {
    if (UsesDbPerMm()) {
        if (GetIntValue(DacPoints) != MaxDacPoints) SetDacPointCount(MaxDacPoints);
        FollowDacMode();
    } else if (oldValue > LeastDbPerMm) {
        DropDacPoints();
    }
}

void CPulrec::OnDisplayChanged(int oldDisplay) {
    const bool wasSigned = oldDisplay >= DisplayRf;
    LimitThresholds();
    if (IsSigned() && !wasSigned) {
        if (GetIntValue(DacMode) == DacOn) SaveCurveGains();
        m_savedReject = GetIntValue(Reject);
        SetReject(0);
        GetItem(Reject)->Enable(false);
    } else if (!IsSigned() && wasSigned) {
        if (GetIntValue(DacMode) == DacOn) RestoreCurveGains();
        GetItem(Reject)->Enable(true);
        SetReject(m_savedReject);
    }
    FollowDacMode();
    if (CAScanView* window = GetPainter()) window->SetDisplayMode(std::min<int>(GetIntValue(Display), DisplayRf));
}

void CPulrec::OnGainChanged() {
    // Reject has cut the small samples out of the frozen trace: it can't be scaled.
    if (m_freezeMode == FreezeFrozen && GetIntValue(Reject) == 0) {
        ScaleFrozenTrace();
        ShowTrace();
    } else {
        Unfreeze();
    }
}

void CPulrec::OnRangeChanged() {
    if (GetOwner()->IsCoupling()) {  // the echo of the far side has to lie in the trace
        Measure().GetItem(CBaseMeasure::bStart)->SetMax(GetValue(Range), true);
        Measure()
            .GetItem(CBaseMeasure::bWidth)
            ->SetMax(GetValue(Range) - Measure().GetValue(CBaseMeasure::bStart), true);
    }
    FollowRange();
}
