// The values of a conventional channel: limits, steps and defaults.
#include "base/LDBReader.h"
#include "link/ConvPulrec.h"
#include "setup/ChoiceTexts.h"
#include "setup/ReadoutChoice.h"

namespace {

enum TextNumber : int {
    NoText = 0,
    Mm = 16,
    MetresPerSecond = 17,
    Microseconds = 19,
    Decibel = 20,
    Inches = 21,
    InchesPerMillisecond = 23,
    Hertz = 24,
    MHz = 25,
    Velocity = 35,
    Nanoseconds = 65,
    Percent = 70,
    On = 76,
    Off = 77,
    Degrees = 92
};

using Steps = std::vector<float>;

struct Number {
    int item;
    int label;
    int unit;
    float least, most, usual;
    int decimals;
    Steps steps;
    int16_t step;
    bool enabled = true;
};

PARAM_DEFINITION Define(const Number& number) {
    return {.index = int16_t(number.item),
            .id = int16_t(number.item == ConvItems::Gain ? number.item : 0),
            .label = number.label,
            .unit = number.unit,
            .minimum = number.least,
            .maximum = number.most,
            .defaultValue = number.usual,
            .decimals = number.decimals,
            .steps = number.steps,
            .defaultStep = number.step,
            .enabled = number.enabled};
}

struct Choice {
    int item;
    int label;
    std::vector<QString> texts;
    bool wrap = true;
    bool enabled = true;
    float usual = 0;
};

PARAM_DEFINITION Define(const Choice& choice) {
    return {.index = int16_t(choice.item),
            .id = 0,
            .kind = ParamChoice,
            .label = choice.label,
            .defaultValue = choice.usual,
            .choices = choice.texts,
            .wrap = choice.wrap,
            .enabled = choice.enabled};
}

std::vector<QString> PulseWidths() {
    std::vector<QString> texts = LangTexts({Off});
    for (int ns = 50; ns <= 600; ns += 10) {
        texts.push_back(QString::number(ns) + ' ' + LangText(Nanoseconds));
    }
    return texts;
}

const Steps OneTo50{1, 2, 5, 10, 20, 50};
const Steps BandSteps{0.1F, 0.2F, 0.5F, 1, 2, 5};
const Steps DelaySteps{0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5, 10};

}  // namespace

void CConvPulrec::DefineItems() {
    if (GetCount() == 0) {  // later on controls may point at the items
        CreateItems(ItemCount);
    }
    DefineChoices();
    DefineLengths();
    DefineNumbers();
    LimitThresholds();
    FollowGeometry();
    SendWindow();
}

void CConvPulrec::DefineChoices() {
    const std::vector<QString> onOff = LangTexts({Off, On});
    const Choice choices[] = {
        {PulseWidth, 29, PulseWidths(), false, true, 1},
        {PulserMode, 32, LangTexts({67, 68})},
        {Filter, 33, onOff},
        {Display, 39, LangTexts({71, 82, 83, 74, 75})},
        {aSwitch, 44, onOff},
        {bSwitch, 49, onOff},
        {SetupGate, 54, LangTexts({88, 89})},
        {AlarmSwitchA, 55, onOff},
        {AlarmLogicA, 56, LangTexts({72, 73})},
        {AlarmSwitchB, 55, onOff},
        {AlarmLogicB, 56, LangTexts({72, 73})},
        {MeasValue, 57, GetReadoutNames(), true, false},
        {MeasMode, 58, LangTexts({91, 90, 107, 108})},
        {DacMode, 61, LangTexts({Off, 80, 79, 78, 81})},
        {DacCurve, 62, GetDacCurveNames(), false, false},
        {UseThickness, NoText, onOff},
        {UseDiameter, NoText, onOff},
        {Averaging, 183, {LangText(Off), "2", "4", "8"}, false},
        {TofdMode, 184, onOff},
        {IeActive, NoText, onOff},
    };
    for (const Choice& choice : choices) {
        DefineItem(Define(choice));
    }
}

// Everything that is the same in both units. The range must be known: it limits the spectrum.
void CConvPulrec::DefineNumbers() {
    const float fftLimit = GetFftLimit();
    const Number numbers[] = {
        {LowCut, 694, MHz, 0, 24.9F, 0, 1, BandSteps, 3},
        {HighCut, 695, MHz, 0.1F, 25, 25, 1, BandSteps, 3},
        {Prf, 30, Hertz, 15, 5000, 500, 0, {1, 10, 50, 100, 200}, 0},
        {Gain, 31, Decibel, 0, 100, 20, 1, {0.5F, 1, 2, 6, 20}, 1},
        {Curve1, 62, Decibel, -14, 14, 0, 0, {1}, 0},
        {Curve2, 62, Decibel, -14, 14, 0, 0, {1}, 0},
        {Curve3, 62, Decibel, -14, 14, 0, 0, {1}, 0},
        {DisplayDelay,
         37,
         Microseconds,
         0,
         400,
         0.15F,
         2,
         {0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5, 10, 20, 50, 100},
         3},
        {Reject, 38, Percent, 0, 99, 0, 0, OneTo50, 2},
        {HighFft, NoText, MHz, 0.1F, fftLimit, fftLimit, 1, {0.1F, 0.2F, 0.5F}, 0},
        {LowFft, NoText, MHz, 0, fftLimit - 0.1F, 0, 1, {0.1F, 0.2F, 0.5F}, 0},
        {ProbeDelay, 42, Microseconds, 0, 70, 0, 2, DelaySteps, 0},
        {aThreshold, 46, Percent, -95, 95, 20, 0, OneTo50, 3},
        {bThreshold, 47, Percent, -95, 95, 40, 0, OneTo50, 3},
        {Angle, 59, Degrees, 0, 89, 0, 0, OneTo50, 3},
        {DacPoints, 60, NoText, 0, MaxRecordedPoints, 0, 0, {1}, 0, false},
        {FiringLevel, 66, NoText, 1, 12, 12, 0, {1}, 0},
        {IeStart, NoText, Microseconds, 0.01F, 9.99F, 5, 2, DelaySteps, 3},
        {IeEnd, NoText, Microseconds, 5.01F, 400, 10, 2, DelaySteps, 3},
        {IeThreshold, NoText, Percent, -95, 95, 20, 0, OneTo50, 3},
    };
    for (const Number& number : numbers) {
        DefineItem(Define(number));
    }
    for (const int curve : {Curve1, Curve2, Curve3}) {
        GetItem(curve)->SetSignedFormat(true);
    }
    GetItem(DacPoints)->SetNoKeypad(true);  // each step records a point
}

// Everything that has another form in inches.
void CConvPulrec::DefineLengths() {
    const int unit = m_inch ? Inches : Mm;
    const auto length = [&](int item, int label, float mm, float inches) -> Number {
        if (m_inch) {
            return {item,   label,  unit, 0,
                    295.3F, inches, 3,    {0.001F, 0.002F, 0.005F, 0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5},
                    4};
        }
        return {item, label, unit, 0, 7500, mm, 1, {0.1F, 0.2F, 0.5F, 1, 2, 5, 10, 20, 50, 100}, 4};
    };
    const auto velocity = [&](int item) -> Number {
        if (m_inch) {
            return {
                item, Velocity, InchesPerMillisecond, 11.8F, 787.4F, 128.1F, 1, {0.1F, 0.2F, 0.5F, 1, 2, 5, 10, 20, 50},
                3};
        }
        return {item, Velocity, MetresPerSecond, 300, 20000, 3255, 0, {1, 2, 5, 10, 20, 50, 100, 200, 500, 1000}, 3};
    };
    std::vector<Number> numbers{
        velocity(UsVelocity),           velocity(SecondUs),
        length(aStart, 43, 30, 1.181F), length(aWidth, 45, 40, 1.575F),
        length(bStart, 48, 50, 1.969F), length(bWidth, 50, 20, 0.787F),
    };
    if (m_inch) {
        numbers.push_back({Thickness, 112, unit, 0.2F, 20, 0.5F, 2, {0.05F, 0.1F, 0.2F, 0.5F, 1, 2}, 3, false});
        numbers.push_back({Diameter, 111, unit, 2, 160, 20, 2, {0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5}, 3, false});
        numbers.push_back({DbPerMm, 117, NoText, 0, 50, 0, 2, {0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5}, 3});
    } else {
        numbers.push_back({Thickness, 112, unit, 5, 500, 10, 0, OneTo50, 3, false});
        numbers.push_back({Diameter, 111, unit, 50, 4000, 500, 0, {1, 2, 5, 10, 20, 50, 100}, 3, false});
        numbers.push_back(
            {DbPerMm, 87, NoText, 0, 2, 0, 3, {0.001F, 0.002F, 0.005F, 0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F}, 3});
    }
    for (const Number& number : numbers) {
        DefineItem(Define(number));
    }

    PARAM_DEFINITION range =
        Define(m_inch ? Number{Range,
                               36,
                               unit,
                               0.02F,
                               787.4F,
                               3.937F,
                               2,
                               {0.001F, 0.002F, 0.005F, 0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5},
                               3}
                      : Number{Range, 36, unit, 0.5F, 20000, 100, 0, {0.1F, 0.2F, 0.5F, 1, 2, 5, 10, 20, 50, 100}, 3});
    range.twoRange = true;
    range.rangeThreshold = m_inch ? 4 : 100;
    range.lowerDecimals = m_inch ? 3 : 1;
    range.stepFloor = 2;
    DefineItem(range);
    LimitRange();
}
