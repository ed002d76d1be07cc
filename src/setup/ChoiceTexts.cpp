#include "setup/ChoiceTexts.h"

#include "base/LDBReader.h"

std::vector<QString> LangTexts(std::initializer_list<Text> texts) {
    std::vector<QString> choices;
    for (const Text text : texts) choices.push_back(LangText(text));
    return choices;
}

std::vector<QString> OffOn() {
    return LangTexts({Text::Off, Text::On});
}

std::vector<QString> GetAlarmLogicNames() {
    return LangTexts({Text::Positive, Text::Negative});
}

std::vector<QString> GetMeasureModeNames() {
    return LangTexts({Text::Flank, Text::Top, Text::FlankFirst, Text::TopFirst});
}

std::vector<QString> GetDacCurveNames() {
    std::vector<QString> texts = LangTexts({Text::CurveOff, Text::CurveOn});
    for (int dB = 1; dB <= 14; ++dB)
        texts.push_back(LangText(Text::Curve) + u' ' + QChar(0xb1) + QString::number(dB) + u' ' +
                        LangText(Text::Decibel));
    return texts;
}
