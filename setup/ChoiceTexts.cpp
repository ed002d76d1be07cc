#include "setup/ChoiceTexts.h"

#include "base/LDBReader.h"

std::vector<QString> LangTexts(std::initializer_list<int> numbers) {
    std::vector<QString> texts;
    for (const int number : numbers) texts.push_back(LangText(number));
    return texts;
}

std::vector<QString> GetDacCurveNames() {
    enum Text { CurveOff = 94, CurveOn = 93, Curve = 95, Decibel = 20 };
    std::vector<QString> texts = LangTexts({CurveOff, CurveOn});
    for (int dB = 1; dB <= 14; ++dB)
        texts.push_back(LangText(Curve) + QChar(0xb1) + QString::number(dB) + LangText(Decibel));
    return texts;
}
