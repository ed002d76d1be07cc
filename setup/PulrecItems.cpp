// The 21 values of the pulser-receiver set: names, limits, steps and defaults.
#include "setup/ChoiceTexts.h"
#include "setup/CommonRows.h"
#include "setup/Pulrec.h"
#include "setup/ScanSetup.h"

using enum ParamRow::Trait;

void CPulrec::SetDefaults() {
    CreateItems(ItemCount);
    DefineTraceItems();
    DefineDacItems();
    DefineDeviceItems();

    m_savedCurveGains = {};
    LimitReadoutText();
    SetFreezeMode(FreezeLive, false);
    m_nextFreezeMode = FreezeFrozen;
    m_fftTopLimit = 0;
}

void CPulrec::DefineTraceItems() {
    const ScanSetup& setup = *GetOwner();
    const auto displays = LangTexts({Text::FullWave, Text::PosHalf, Text::NegHalf, Text::Rf, Text::Fft});
    const ParamSteps fftSteps{0.1f, 0.2f, 0.5f};
    DefineRows({
        ChoiceRow(AttDisp, 1077, "AttDisp", Text::SurfaceAlign, OffOn(), Wraps, setup.IsCoupling()),
        ChoiceRow(Display, 1019, "Display", Text::Display, displays, Wraps),
        DisplayDelayRow({DisplayDelay, 1018, "DisplayDelay"}),
        RangeRow({Range, 1062, "Range"}, setup.GetCouplingRange()),
        GainRow({Gain, 1037, "Gain"}, 30),
        {PulseWidth, 1061, "PulseWidth", Text::PulseWidth, Text::Nanoseconds, {40, 600, 100, 0, {5, 10, 20, 50}}},
        {LowFft, 1132, "LowFFT", "FFT Low", Text::Megahertz, {0.1f, 19.9f, 0.1f, 1, fftSteps}},
        {HighFft, 1133, "HighFFT", "FFT High", Text::Megahertz, {0.2f, 20, 20, 1, fftSteps}},
    });
}

void CPulrec::DefineDacItems() {
    const auto modes = LangTexts({Text::Off, Text::Dac, Text::Tcg, Text::Update});
    const ParamScale offset{-MaxCurveGain, MaxCurveGain, 0, 0, {1}};
    DefineRows({
        ChoiceRow(DacCurve, 1012, "DacCurve", Text::DacCurve, GetDacCurveNames(), Disabled),
        ChoiceRow(DacMode, 1013, "DACMode", Text::DacMode, modes, Wraps),
        // Each step records a point: a typed count would have none behind it.
        {DacPoints, 1014, "DACPoints", Text::Rec, {}, {0, MaxDacPoints, 0, 0, {1}}, {}, Disabled | NoKeypad},
        AttenuationRow({DbPerMm, 1015, "DBMM"}, IsInch()),
        {Curve1, 1137, "Curve1", Text::DacCurve, Text::Decibel, offset},
        {Curve2, 1138, "Curve2", Text::DacCurve, Text::Decibel, offset},
        {Curve3, 1139, "Curve3", Text::DacCurve, Text::Decibel, offset},
    });
}

// The instrument hears of these at every change.
void CPulrec::DefineDeviceItems() {
    const ParamSteps band{0.1f, 0.5f, 1, 5};
    DefineRows({
        ChoiceRow(Filter, 1031, "Filter", Text::Filter, OffOn(), Wraps | ToDevice, 1),
        {FrequencyMin, 1033, "FrequencyMin", Text::FilterLow, Text::Megahertz, {0, 20, 0, 2, band}, {}, ToDevice},
        {FrequencyMax, 1032, "FrequencyMax", Text::FilterHigh, Text::Megahertz, {0, 20, 20, 2, band}, {}, ToDevice},
        FiringLevelRow({FiringLevel, 1034, "FiringLevel"}, ToDevice),
        {Prf, 1047, "PRF", Text::Prf, Text::Hertz, {16, 5000, 1500, 0, {1, 10, 50, 100, 200}}, {}, ToDevice},
        RejectRow({Reject, 1074, "Reject"}, ToDevice),
    });
}
