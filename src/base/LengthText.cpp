#include "base/LengthText.h"

#include "base/LDBReader.h"
#include "base/Numbers.h"

QString FormatLength(double length, bool inch, DecimalsByUnit decimals, EndZeros zeros) {
    const QString number = FormatNumber(length, inch ? decimals.inch : decimals.metric);
    return (zeros == EndZeros::Trimmed ? TrimEndZeros(number) : number) + u' ' + GetLengthUnit(inch);
}

QString GetLengthUnit(bool inch) {
    return LangText(inch ? Text::Inches : Text::Millimetres);
}
