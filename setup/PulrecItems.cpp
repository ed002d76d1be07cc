// The 21 values of the pulser-receiver set: names, limits, steps and defaults.
#include "setup/ChoiceTexts.h"
#include "setup/Pulrec.h"
#include "setup/ScanSetup.h"

namespace {

enum Text : int {
    Mm = 16,
    Microseconds = 19,
    Decibel = 20,
    Inches = 21,
    Hertz = 24,
    MHz = 25,
    Nanoseconds = 65,
    Percent = 70,
    On = 76,
    Off = 77,
};

}  // namespace

void CPulrec::SetDefaults() {
    CreateItems(ItemCount);
    DefineDisplayItems();
    DefineDacItems();
    DefineDeviceItems();

    m_savedCurveGains = {};
    LimitReadoutText();
    SetFreezeMode(FreezeLive, false);
    m_nextFreezeMode = FreezeFrozen;
    m_fftTopLimit = 0;
}

void CPulrec::DefineDisplayItems() {
    const ScanSetup& setup = *GetOwner();
    DefineItem({.index = AttDisp,
                .id = 1077,
                .name = QStringLiteral("AttDisp"),
                .kind = ParamChoice,
                .label = 213,
                .defaultValue = setup.IsCoupling() ? 1.f : 0.f,
                .choices = LangTexts({Off, On}),
                .wrap = true});
    DefineItem({.index = DisplayDelay,
                .id = 1018,
                .name = QStringLiteral("DisplayDelay"),
                .label = 37,
                .unit = Microseconds,
                .maximum = 400,
                .defaultValue = 0.15f,
                .decimals = 2,
                .steps = {0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1, 2, 5, 10, 20, 50, 100},
                .defaultStep = 3});
    std::vector<QString> displays = LangTexts({71, 82, 83, 74});
    displays.push_back(QStringLiteral("FFT"));
    DefineItem({.index = Display,
                .id = 1019,
                .name = QStringLiteral("Display"),
                .kind = ParamChoice,
                .label = 39,
                .choices = displays,
                .wrap = true});

    PARAM_DEFINITION range{.index = Range,
                           .id = 1062,
                           .name = QStringLiteral("Range"),
                           .label = 36,
                           .unit = Mm,
                           .minimum = 0.5f,
                           .maximum = 20000,
                           .defaultValue = setup.GetCouplingRange().value_or(setup.IsInch() ? 3.937f : 100),
                           .decimals = 0,
                           .steps = {0.1f, 0.2f, 0.5f, 1, 2, 5, 10, 20, 50, 100},
                           .defaultStep = 3,
                           .twoRange = true,
                           .rangeThreshold = 100,
                           .lowerDecimals = 1,
                           .stepFloor = 2};
    if (setup.IsInch()) {
        range.unit = Inches;
        range.minimum = 0.02f;
        range.maximum = 787.4f;
        range.decimals = 2;
        range.steps = {0.001f, 0.002f, 0.005f, 0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1, 2, 5};
        range.rangeThreshold = 4;
        range.lowerDecimals = 3;
    }
    DefineItem(range);

    const auto fftEdge = [this](Item item, int16_t id, const char* name, const char* label, float low, float high,
                                float value) {
        DefineItem({.index = static_cast<int16_t>(item),
                    .id = id,
                    .name = QLatin1String(name),
                    .ownLabel = QLatin1String(label),
                    .unit = MHz,
                    .minimum = low,
                    .maximum = high,
                    .defaultValue = value,
                    .decimals = 1,
                    .steps = {0.1f, 0.2f, 0.5f}});
    };
    fftEdge(LowFft, 1132, "LowFFT", "FFT Low", 0.1f, 19.9f, 0.1f);
    fftEdge(HighFft, 1133, "HighFFT", "FFT High", 0.2f, 20, 20);
}

void CPulrec::DefineDacItems() {
    DefineItem({.index = DacCurve,
                .id = 1012,
                .name = QStringLiteral("DacCurve"),
                .kind = ParamChoice,
                .label = 62,
                .choices = GetDacCurveNames(),
                .enabled = false});
    DefineItem({.index = DacMode,
                .id = 1013,
                .name = QStringLiteral("DACMode"),
                .kind = ParamChoice,
                .label = 61,
                .choices = LangTexts({Off, 80, 79, 78}),
                .wrap = true});
    DefineItem({.index = DacPoints,
                .id = 1014,
                .name = QStringLiteral("DACPoints"),
                .label = 60,
                .maximum = MaxDacPoints,
                .steps = {1},
                .enabled = false});
    GetItem(DacPoints)->SetNoKeypad(true);  // each step records a point: a typed count would have none behind it

    PARAM_DEFINITION attenuation{.index = DbPerMm,
                                 .id = 1015,
                                 .name = QStringLiteral("DBMM"),
                                 .label = 87,
                                 .maximum = 2,
                                 .decimals = 3,
                                 .steps = {0.001f, 0.002f, 0.005f, 0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f},
                                 .defaultStep = 3};
    if (GetOwner()->IsInch()) {
        attenuation.label = 117;
        attenuation.maximum = 50;
        attenuation.decimals = 2;
        attenuation.steps = {0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1, 2, 5};
    }
    DefineItem(attenuation);

    for (int curve = 0; curve < 3; ++curve)
        DefineItem({.index = static_cast<int16_t>(Curve1 + curve),
                    .id = static_cast<int16_t>(1137 + curve),
                    .name = QStringLiteral("Curve") + QString::number(curve + 1),
                    .label = 62,
                    .unit = Decibel,
                    .minimum = -MaxCurveGain,
                    .maximum = MaxCurveGain,
                    .steps = {1}});
}

void CPulrec::DefineDeviceItems() {
    DefineItem({.index = Gain,
                .id = 1037,
                .name = QStringLiteral("Gain"),
                .label = 31,
                .unit = Decibel,
                .maximum = 100,
                .defaultValue = 30,
                .decimals = 1,
                .steps = {0.5f, 1, 2, 6, 20},
                .defaultStep = 1});
    DefineItem({.index = PulseWidth,
                .id = 1061,
                .name = QStringLiteral("PulseWidth"),
                .label = 29,
                .unit = Nanoseconds,
                .minimum = 40,
                .maximum = 600,
                .defaultValue = 100,
                .steps = {5, 10, 20, 50}});

    // The instrument hears of the rest at every change.
    DefineItem({.index = Filter,
                .id = 1031,
                .name = QStringLiteral("Filter"),
                .kind = ParamChoice,
                .label = 33,
                .defaultValue = 1,
                .choices = LangTexts({Off, On}),
                .wrap = true,
                .deviceCommand = true});
    const auto bandEdge = [this](Item item, int16_t id, const char* name, int label, float value) {
        DefineItem({.index = static_cast<int16_t>(item),
                    .id = id,
                    .name = QLatin1String(name),
                    .label = label,
                    .unit = MHz,
                    .maximum = 20,
                    .defaultValue = value,
                    .decimals = 2,
                    .steps = {0.1f, 0.5f, 1, 5},
                    .deviceCommand = true});
    };
    bandEdge(FrequencyMin, 1033, "FrequencyMin", 196, 0);
    bandEdge(FrequencyMax, 1032, "FrequencyMax", 200, 20);
    DefineItem({.index = FiringLevel,
                .id = 1034,
                .name = QStringLiteral("FiringLevel"),
                .label = 66,
                .minimum = 1,
                .maximum = 12,
                .defaultValue = 12,
                .steps = {1},
                .deviceCommand = true});
    DefineItem({.index = Prf,
                .id = 1047,
                .name = QStringLiteral("PRF"),
                .label = 30,
                .unit = Hertz,
                .minimum = 16,
                .maximum = 5000,
                .defaultValue = 1500,
                .steps = {1, 10, 50, 100, 200},
                .deviceCommand = true},
               true);
    DefineItem({.index = Reject,
                .id = 1074,
                .name = QStringLiteral("Reject"),
                .label = 38,
                .unit = Percent,
                .maximum = 99,
                .steps = {1, 2, 5, 10, 20, 50},
                .defaultStep = 2,
                .deviceCommand = true});
}
