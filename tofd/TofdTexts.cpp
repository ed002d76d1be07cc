#include "tofd/TofdTexts.h"

#include "base/LDBReader.h"
#include "base/Numbers.h"

namespace {

const QString Unknown = QStringLiteral("###");

QString Time(double microseconds, int decimals = 2) {
    return FormatQuantity(microseconds, decimals, Text::Microseconds);
}

}  // namespace

QString FormatQuantity(double value, int decimals, Text unit) {
    const QString number = TrimEndZeros(FormatNumber(value, decimals));
    return (number == u"-0" ? QStringLiteral("0") : number) + u' ' + LangText(unit);
}

QString TofdTexts::Row(int row, int timeDecimals) const {
    return m_processor.GetState().linearised ? Length(m_axes.DepthOfStep(row)) : Time(m_axes.TimeAt(row), timeDecimals);
}

QStringList TofdTexts::LengthLines(int firstColumn, std::optional<int> secondColumn) const {
    QStringList lines{PositionLine(firstColumn)};
    if (secondColumn) lines << "dL = " + Length((*secondColumn - firstColumn) * m_axes.columnLength);
    return lines;
}

QStringList TofdTexts::HeightLines(int firstRow, std::optional<int> secondRow) const {
    const auto first = m_processor.DepthOfRow(firstRow);
    QStringList lines{"H = " + (first ? Length(*first) : Unknown)};
    if (secondRow) {
        const auto second = m_processor.DepthOfRow(*secondRow);
        lines << "dH = " + (first && second ? Length(*second - *first) : Unknown);
    }
    if (m_processor.GetState().linearised) return lines;
    lines << "t = " + Row(firstRow);
    if (secondRow) lines << "dt = " + Time((*secondRow - firstRow) * m_axes.sampleTime);
    return lines;
}

QStringList TofdTexts::MeasureLines(const TofdMeasure& measure) const {
    const bool isDepthImage = m_processor.GetState().linearised;
    if (measure.column < 0)
        return LengthLines(measure.x0, measure.x1) + (isDepthImage ? HeightLines(measure.y0, {}) : QStringList());
    QStringList lines{PositionLine(measure.x0)};
    if (isDepthImage) return lines + HeightLines(measure.y0, measure.y1);

    lines << "t=" + Row(measure.y0) + ", dt=" + Time((measure.y1 - measure.y0) * m_axes.sampleTime);
    if (const auto top = m_axes.DepthAt(measure.y0)) {
        const auto bottom = m_axes.DepthAt(measure.y1);
        lines << "H=" + Length(*top) + (bottom ? ", dH=" + Length(*bottom - *top) : QString());
    }
    return lines;
}

QStringList TofdTexts::WarningLines() const {
    const QString doubt = DescribeTofdDoubt(m_processor.GetData().part, m_processor.GetState().base, IsInch());
    return doubt.isEmpty() ? QStringList() : doubt.split(u'\n');
}

QStringList TofdTexts::ParameterLines() const {
    const TofdViewState& state = m_processor.GetState();
    const auto line = [](Text label, const QString& value) -> QString { return LangText(label) + ": " + value; };
    return {
        line(Text::UsVelocity, IsInch() ? FormatQuantity(state.velocity, 1, Text::InchesPerMillisecond)
                                        : FormatQuantity(state.velocity, 0, Text::MetresPerSecond)),
        line(Text::Base, FormatQuantity(state.base, IsInch() ? 2 : 0, LengthUnit())),
        line(Text::ProbeDelay, Time(state.probeDelay)),
        line(Text::GainChange, (state.gainChange > 0 ? "+" : "") + FormatQuantity(state.gainChange, 1, Text::Decibel))};
}
