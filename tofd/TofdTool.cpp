#include "tofd/TofdTool.h"

#include "tofd/TofdTexts.h"

namespace {

using Kind = TofdToolKind;
using Step = TofdTool::Step;

constexpr int FirstRegionReach = 5;  // columns beside the reference at which an edge first shows

const std::vector<Step>& StepsOf(Kind kind) {
    using enum TofdTool::Step;
    static const std::vector<Step> region{Column, FirstRow, SecondRow, FirstColumn, SecondColumn};
    static const std::map<Kind, std::vector<Step>> steps{
        {Kind::PickAScan, {Column}},
        {Kind::Height, {Column, FirstRow, SecondRow}},
        {Kind::TimeLength, {FirstPoint, SecondPoint}},
        {Kind::DepthLength, {FirstRow, FirstColumn, SecondColumn}},
        {Kind::RemoveLateralWave, region},
        {Kind::Straighten, region},
        {Kind::Gain, {Column}},
        {Kind::ZeroLine, {Column, FirstRow}},
    };
    return steps.at(kind);
}

}  // namespace

Step TofdTool::GetStep() const {
    return StepsOf(m_kind)[m_step];
}

bool TofdTool::MovesRow() const {
    return !MovesColumn() || m_kind == Kind::TimeLength;
}

bool TofdTool::ShowsAScan() const {
    return StepsOf(m_kind).front() == Step::Column && !m_processor.GetState().linearised;
}

QStringList TofdTool::GetReadouts() const {
    const TofdTexts texts(m_processor);
    const auto inData = [this](std::optional<int> column) {
        return column && *column <= LastColumn() ? column : std::nullopt;
    };
    if (m_kind == Kind::TimeLength || m_kind == Kind::DepthLength)
        return inData(m_marks.column0) ? texts.LengthLines(*m_marks.column0, inData(m_marks.column1)) : QStringList();
    if (!inData(m_marks.column)) return {};
    QStringList lines{texts.PositionLine(*m_marks.column)};
    if (m_kind == Kind::Height && m_marks.row0) lines += texts.HeightLines(*m_marks.row0, m_marks.row1);
    return lines;
}

void TofdTool::Track(QPoint cell) {
    const int column = std::min(cell.x(), LastColumn()), row = cell.y();
    switch (GetStep()) {
        case Step::Column:
            m_marks.column = cell.x();
            break;
        case Step::FirstRow:
            m_marks.row0 = row;
            break;
        case Step::SecondRow:
            m_marks.row1 = MarksRegion() ? std::max(row, *m_marks.row0) : row;
            break;
        case Step::FirstColumn:
            m_marks.column0 = MarksRegion() ? std::min(column, *m_marks.column) : column;
            break;
        case Step::SecondColumn:
            m_marks.column1 = MarksRegion() ? std::max(column, *m_marks.column) : column;
            break;
        case Step::FirstPoint:
            m_marks.column0 = cell.x(), m_marks.row0 = row;
            break;
        case Step::SecondPoint:
            m_marks.column1 = cell.x(), m_marks.row1 = row;
            break;
    }
}

bool TofdTool::MayTap() const {
    switch (GetStep()) {
        case Step::Column:
            return m_marks.column && (m_kind == Kind::PickAScan ? *m_marks.column <= LastColumn()
                                                                : m_processor.HasAScan(*m_marks.column));
        case Step::SecondRow:
            return m_marks.row1 != m_marks.row0;
        case Step::SecondColumn:
            return m_marks.column1 != m_marks.column0;
        case Step::FirstPoint:
            return m_marks.column0 && IsEcho(*m_marks.column0, *m_marks.row0);
        case Step::SecondPoint:
            return m_marks.column1 != m_marks.column0 && IsEcho(*m_marks.column1, *m_marks.row1);
        default:
            return true;
    }
}

bool TofdTool::Tap(QPoint cell) {
    Track(cell);
    if (!MayTap()) return false;
    const bool hasNoRightSide = MarksRegion() && GetStep() == Step::FirstColumn && m_marks.column == LastColumn();
    if (hasNoRightSide || m_step + 1 == StepsOf(m_kind).size()) return true;
    ++m_step;
    if (MarksRegion() && GetStep() == Step::FirstColumn && cell.x() >= *m_marks.column)
        cell.setX(std::max(*m_marks.column - FirstRegionReach, 0));
    if (MarksRegion() && GetStep() == Step::SecondColumn && cell.x() <= *m_marks.column)
        cell.setX(*m_marks.column + FirstRegionReach);
    Track(cell);
    return false;
}

TofdMeasure TofdTool::GetMeasure() const {
    const TofdMarks& m = m_marks;
    if (m_kind == Kind::Height)
        return {*m.column, *m.column, std::min(*m.row0, *m.row1), *m.column, std::max(*m.row0, *m.row1)};
    if (m_kind == Kind::TimeLength) return {-1, *m.column0, *m.row0, *m.column1, *m.row1};
    return {-1, std::min(*m.column0, *m.column1), *m.row0, std::max(*m.column0, *m.column1), *m.row0};
}

// The picture on which it was marked may be straightened already.
TofdRegion TofdTool::GetRegion() const {
    const int reference = *m_marks.column;
    const auto sampleOf = [&](int row) { return m_processor.FindRecorded(reference, row).x(); };
    return {true,
            *m_marks.column0,
            sampleOf(*m_marks.row0),
            m_marks.column1.value_or(reference),
            sampleOf(*m_marks.row1),
            reference};
}
