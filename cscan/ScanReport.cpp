#include "cscan/ScanReport.h"

#include "base/LDBReader.h"
#include "cscan/ScanRecord.h"
#include "cscan/StripList.h"
#include "panels/WeldLines.h"
#include "report/ReportParts.h"

namespace {

// --- Settings

struct Cell {
    int row, column;
    std::optional<Text> heading;
    QStringList lines;
};

struct Table {
    std::vector<float> columnWidths, rowHeights;  // mm
    std::vector<Cell> cells;
};

struct Section {
    QString heading, name;
    std::vector<Table> tables;
    int gapLines;  // to the next one on its page
};

const std::vector<float> FourColumns(4, 40);

QStringList AtIndexes(const CParamCollection& values, std::initializer_list<int> indexes) {
    QStringList lines;
    for (const int index : indexes) lines << values.GetItem(index)->GetNameValueText();
    return lines;
}

QStringList WithIds(const CParamCollection* values, std::initializer_list<int> ids) {
    return values ? ValueLines(*values, {ids.begin(), ids.size()}, false) : QStringList();
}

QStringList Only(bool wanted, const QStringList& lines) {
    return wanted ? lines : QStringList();
}

Section DescribeSetup(const ScanSetup& setup) {
    using P = CPulrec;
    using M = CBaseMeasure;
    using S = CScanParamsSector;
    enum Id { EmitAperture = 1020, EmitFocalDepth = 1023, EmitIncidence = 1024, EmitStart = 1028, PulserMode = 1060 };
    enum { RcvAperture = 1063, RcvFocalDepth = 1066, RcvIncidence = 1067, RcvStart = 1071, ProbePos = 1086 };
    const P& pulrec = *setup.GetPulrec();
    const M& measure = *setup.GetMeasure();
    const CParamCollection* law = setup.GetFocalLaw();
    const QStringList curve = AtIndexes(pulrec, {P::DacPoints}) +
                              Only(pulrec.GetValue(P::DbPerMm) > P::LeastDbPerMm, AtIndexes(pulrec, {P::DbPerMm}));
    const Table settings{FourColumns,
                         {15, 15, 15, 15},
                         {{0, 0, Text::BasicsPage, AtIndexes(pulrec, {P::Gain})},
                          {0, 2, Text::PulserPage, WithIds(law, {PulserMode})},
                          {1, 0, Text::GateA, AtIndexes(measure, {M::aSwitch, M::aThreshold})},
                          {1, 1, {}, AtIndexes(measure, {M::aStart, M::aWidth})},
                          {1, 2, Text::ReceiverPage, AtIndexes(pulrec, {P::Filter})},
                          {2, 0, Text::DacTcgPage, AtIndexes(pulrec, {P::DacMode, P::DacCurve})},
                          {2, 1, {}, Only(pulrec.GetIntValue(P::DacCurve) > 0, curve)},
                          {2, 2, Text::MeasurePage, AtIndexes(measure, {M::MeasMode})},
                          {2, 3, {}, WithIds(setup.GetGeometry(), {ProbePos})},
                          {3, 0, Text::EmitPage, WithIds(law, {EmitStart, EmitAperture})},
                          {3, 1, {}, WithIds(law, {EmitIncidence, EmitFocalDepth})},
                          {3, 2, Text::ReceivePage, WithIds(law, {RcvStart, RcvAperture})},
                          {3, 3, {}, WithIds(law, {RcvIncidence, RcvFocalDepth})}}};
    const QStringList angles = AtIndexes(*setup.GetScanParams(), {S::MinAngle, S::MaxAngle, S::AngleInc});
    const Table sector{{80, 40}, {20}, {{0, 0, Text::InspectionParameters, angles}}};
    const QString name = setup.GetName(false);
    return {LangText(setup.GetSide() == 1 ? Text::West : Text::East) + " - " + name, name, {settings, sector}, 1};
}

// The first row, and the receiver's two cells from that column of the second.
std::vector<Cell> GetCommonCells(const CConvPulrec& channel, int receiverColumn) {
    using C = CConvPulrec;
    const bool filters = channel.GetIntValue(C::Filter) == 1;
    return {{0, 0, Text::BasicsPage, AtIndexes(channel, {C::Gain, C::Reject, C::UsVelocity})},
            {0, 1, {}, AtIndexes(channel, {C::Range, C::DisplayDelay})},
            {0, 2, Text::PulserPage, AtIndexes(channel, {C::PulserMode, C::Prf})},
            {0, 3, {}, AtIndexes(channel, {C::PulseWidth, C::FiringLevel})},
            {1, receiverColumn, Text::ReceiverPage,
             AtIndexes(channel, {C::Filter}) + Only(filters, AtIndexes(channel, {C::LowCut}))},
            {1,
             receiverColumn + 1,
             {},
             Only(filters, AtIndexes(channel, {C::HighCut})) + AtIndexes(channel, {C::Display})}};
}

Section DescribeTofdChannel(const CConvPulrec& channel, int slot, const QString& name) {
    Table table{FourColumns, {20, 20}, GetCommonCells(channel, 0)};
    table.cells.push_back({1, 2, Text::MeasurePage, AtIndexes(channel, {CConvPulrec::ProbeDelay})});
    return {LangText(Text::Tofd) + u' ' + QString::number(slot + 1) + " - " + name, name, {table}, 9};
}

Table MakeChannelTable(const CConvPulrec& channel) {
    using C = CConvPulrec;
    const bool hasCurve = channel.GetIntValue(C::DacCurve) > 0;
    const QStringList curve =
        AtIndexes(channel, {C::DacPoints, C::Curve2}) +
        Only(channel.GetValue(C::DbPerMm) > CPulrec::LeastDbPerMm, AtIndexes(channel, {C::DbPerMm}));
    Table table{FourColumns, {20, 15, 15}, GetCommonCells(channel, 2)};
    table.cells.insert(
        table.cells.end(),
        {{1, 0, Text::GateA, AtIndexes(channel, {C::aSwitch, C::aThreshold})},
         {1, 1, {}, AtIndexes(channel, {C::aStart, C::aWidth})},
         {2, 0, Text::DacTcgPage,
          AtIndexes(channel, {C::DacMode, C::DacCurve}) + Only(hasCurve, AtIndexes(channel, {C::Curve1, C::Curve3}))},
         {2, 1, {}, Only(hasCurve, curve)},
         {2, 2, Text::MeasurePage, AtIndexes(channel, {C::ProbeDelay, C::MeasMode})}});
    return table;
}

Section DescribeChannel(const CConvPulrec& channel, const QString& path) {
    const QString name = path.section(u'\\', -1);
    return {LangText(Text::Conventional) + " - " + name, name, {MakeChannelTable(channel)}, 5};
}

std::vector<Section> DescribeSettings(const AcquisitionHub& hub) {
    std::vector<Section> sections;
    for (int i = 0; i < hub.GetSetupCount(); ++i) sections.push_back(DescribeSetup(*hub.GetSetup(i)));
    for (int slot = 0; slot < AcquisitionHub::DiffractionSlots; ++slot)
        if (const CConvPulrec* channel = hub.GetDiffractionChannel(slot))
            sections.push_back(DescribeTofdChannel(*channel, slot, hub.GetDiffractionChannelName(slot)));
    for (int slot = 0; slot < AcquisitionHub::DiffractionSlots; ++slot)
        if (const CConvPulrec* channel = hub.GetDiffractionChannel(slot))
            sections.push_back(DescribeChannel(*channel, hub.GetDiffractionChannelName(slot)));
    for (int slot = 0; slot < AcquisitionHub::PulseEchoSlots; ++slot)
        if (const CConvPulrec* channel = hub.GetPulseEchoChannel(slot))
            sections.push_back(DescribeChannel(*channel, hub.GetPulseEchoChannelName(slot, true)));
    return sections;
}

void SetFont(CPrinter& printer, float points, int style) {
    printer.SetFontSize(points);
    printer.SetFontStyle(style);
}

void AddParagraphs(CPrinter& printer, int count) {
    for (int i = 0; i < count; ++i) printer.NewParagraph();
}

// The text comes first: an alignment would also turn the paragraph before.
void AddAligned(CPrinter& printer, const QString& text, int alignment) {
    printer.AddText(text);
    printer.SetAlignment(alignment);
}

void PrintTable(CPrinter& printer, const Table& table) {
    printer.BeginTable(table.columnWidths, table.rowHeights);
    for (const Cell& cell : table.cells) {
        if (cell.lines.isEmpty()) continue;
        PrintCell(printer, cell.row, cell.column, cell.heading ? LangText(*cell.heading) : QString(), cell.lines);
    }
    printer.EndTable();
}

void PrintSection(CPrinter& printer, const Section& section, const SetupReportOptions& options) {
    SetFont(printer, 16, FontBold);
    AddAligned(printer, section.heading, PrintCentred);
    AddParagraphs(printer, options.compact ? 0 : 1);
    printer.SetFontSize(10);
    printer.NewParagraph();
    for (const Table& table : section.tables) PrintTable(printer, table);
    SetFont(printer, 7, FontItalic);
    AddParagraphs(printer, options.compact ? 0 : 1);
    AddAligned(printer, options.source + " -> " + section.name, PrintLeft);
}

// --- Marks

void PrintMarkCell(CPrinter& printer, int row, int column, float points, const QStringList& lines) {
    printer.SelectCell(row, column);
    printer.SetAlignment(PrintLeft);
    SetFont(printer, points, row == 0 ? FontBold : FontRegular);
    printer.AddText(lines.join(u'\n'));
}

void PrintMark(CPrinter& printer, const Mark& mark, const StripNames& names, bool metric) {
    constexpr int StripsInColumn = 5;
    const auto number = [&](float value) { return FormatNumber(value, metric ? 1 : 2); };
    const auto length = [&](float value) {
        return number(value) + u' ' + LangText(metric ? Text::Millimetres : Text::Inches);
    };
    const auto line = [](Text name, const QString& value) { return LangText(name) + ": " + value; };
    const auto range = [&](Text name, float from, float to) { return line(name, length(from) + " - " + length(to)); };

    const float along = mark.endLength - mark.startLength, across = mark.endWidth - mark.startWidth;
    const QString area = TrimEndZeros(number(along * across / (metric ? 100.f : 1.f))) + (metric ? " cm²" : " in²");
    const QStringList place{range(Text::Length, mark.startLength, mark.endLength),
                            range(Text::Width, mark.startWidth, mark.endWidth),
                            range(Text::Depth, mark.startDepth, mark.endDepth)};
    const QStringList size{line(Text::DefectLength, length(along)), line(Text::DefectWidth, length(across)),
                           line(Text::Area, area)};
    QStringList strips;
    for (const int code : mark.strips) strips << (names.contains(code) ? names.at(code) : QString());

    const bool twoColumns = strips.size() > StripsInColumn;
    if (twoColumns)
        printer.BeginTable({10, 50, 50, 60}, {5, 25});
    else
        printer.BeginTable({10, 40, 60, 60}, {5, 20});
    PrintMarkCell(printer, 0, 0, 12, {LangText(Text::NumberSign) + QString::number(mark.number)});
    PrintMarkCell(printer, 0, 1, 10, {LangText(Text::Channels)});
    PrintMarkCell(printer, 0, twoColumns ? 3 : 2, 10, {LangText(Text::Dimensions)});
    PrintMarkCell(printer, 1, 1, 9, strips.mid(0, StripsInColumn));
    PrintMarkCell(printer, 1, 2, 9, twoColumns ? strips.mid(StripsInColumn) : place);
    PrintMarkCell(printer, 1, 3, 9, twoColumns ? place + size : size);
    printer.EndTable();

    SetFont(printer, 9, FontBold);
    AddAligned(printer, LangText(Text::Comments), PrintLeft);
    printer.SetFontStyle(FontRegular);
    printer.AddText(": " + QString(mark.comment).remove(u'\r').replace("\n\n", "\n"));
}

}  // namespace

void PrintSetupReport(CPrinter& printer, const CScanRecord& scan, const SetupReportOptions& options) {
    bool beginsPage = options.newPage;
    for (const Section& section : DescribeSettings(*scan.hub)) {
        if (beginsPage) printer.AddPageBreak(PrintPortrait);
        PrintSection(printer, section, options);
        printer.SetFontSize(10);
        if (beginsPage) AddParagraphs(printer, section.gapLines + (options.compact ? 0 : 1));
        beginsPage = !beginsPage;
    }
}

void PrintChannelSettings(CPrinter& printer, const CConvPulrec& channel) {
    PrintTable(printer, MakeChannelTable(channel));
}

void PrintMarks(CPrinter& printer, const CScanRecord& scan, int perPage) {
    constexpr int RuleLength = 149;
    const StripList strips(scan);
    int onPage = 0;
    for (const Mark& mark : scan.marks.GetMarks()) {
        if (onPage == perPage) {
            printer.AddPageBreak(PrintPortrait);
            SetFont(printer, 16, FontBold);
            printer.NewParagraph();
            onPage = 0;
        }
        PrintMark(printer, mark, strips.GetNames(), strips.IsMetric());
        printer.AddText("\n \n");
        if (++onPage < perPage) printer.AddText(QString(RuleLength, u'-') + "\n\n");
    }
}

int GetMarkPageCount(const CScanRecord& scan, int perPage) {
    return perPage > 0 ? (scan.marks.GetCount() + perPage - 1) / perPage : 0;
}
