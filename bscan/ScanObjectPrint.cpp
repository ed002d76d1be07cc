// The report pages of both kinds of tile. Lengths are millimetres.
#include "base/LDBReader.h"
#include "bscan/ConvScanObject.h"
#include "bscan/ScanObject.h"
#include "link/ConvPulrec.h"
#include "panels/WeldLines.h"
#include "platform/Paths.h"
#include "report/ReportParts.h"
#include "setup/OpenedSet.h"
#include "setup/ScanSetup.h"

namespace {

constexpr float PictureWidth = 150;
constexpr float HighestPicture = 90;  // the narrow view of a small screen would push the tables off the page
constexpr float AScanWidth = 50;

enum Id { IdProbeDelay = 1049, IdPulserMode = 1060, IdProbePos = 1086 };

struct Cell {
    int row, column;
    std::optional<Text> heading;
    QStringList lines;
};

QStringList Items(const CParamCollection& values, std::initializer_list<int> items) {
    QStringList lines;
    for (const int item : items) lines << values.GetItem(item)->GetNameValueText();
    return lines;
}

QStringList WithIds(const CParamCollection* values, std::initializer_list<int> ids) {
    return values ? ValueLines(*values, {ids.begin(), ids.size()}, false) : QStringList();
}

QStringList OnlyIf(bool condition, const QStringList& lines) {
    return condition ? lines : QStringList();
}

float HeightPerWidth(const QImage& picture) {
    return static_cast<float>(picture.height()) / static_cast<float>(std::max(picture.width(), 1));
}

void PrintHead(CPrinter& printer, const QString& title, const QImage& picture) {
    printer.SetFontSize(16);
    printer.SetFontStyle(FontBold);
    printer.AddText(title);
    printer.SetAlignment(PrintCentred);
    printer.NewParagraph();
    printer.SetFontSize(9);
    printer.SetFontStyle(FontRegular);
    printer.NewParagraph();
    if (!picture.isNull())
        PrintPicture(printer, picture, std::min(PictureWidth, HighestPicture / HeightPerWidth(picture)));
    printer.AddText({});
    printer.SetAlignment(PrintLeft);
    printer.NewParagraph();
}

void PrintCells(CPrinter& printer, std::vector<float> widths, std::vector<float> heights,
                const std::vector<Cell>& cells) {
    printer.BeginTable(std::move(widths), std::move(heights));
    for (const Cell& cell : cells)
        PrintCell(printer, cell.row, cell.column, cell.heading ? LangText(*cell.heading) : QString(), cell.lines);
    printer.EndTable();
}

// Where the data come from. The folder of an opened set's files would tell nobody anything.
void PrintSource(CPrinter& printer, const QString& name, const QString& path) {
    const COpenedSet& set = COpenedSet::Get();
    printer.SetFontStyle(FontItalic);
    printer.SetFontSize(7);
    printer.NewParagraph();
    printer.AddText(set.IsSetOpen() ? set.GetSetFileName() + QStringLiteral(" -> ") + name : path);
}

std::vector<Cell> CellsOf(const ScanSetup& setup, bool lineSelected) {
    using P = CPulrec;
    using M = CBaseMeasure;
    const P& pulrec = *setup.GetPulrec();
    const M& measure = *setup.GetMeasure();
    const CParamCollection* law = setup.GetFocalLaw();
    const QStringList curve = Items(pulrec, {P::DacPoints}) +
                              OnlyIf(pulrec.GetValue(P::DbPerMm) > P::LeastDbPerMm, Items(pulrec, {P::DbPerMm}));
    return {
        {0, 0, Text::BasicsPage, Items(pulrec, {P::Gain})},
        {0, 1, {}, OnlyIf(lineSelected, Items(pulrec, {P::Range, P::DisplayDelay}))},
        {0, 2, Text::PulserPage, WithIds(law, {IdPulserMode})},
        {1, 0, Text::GateA, Items(measure, {M::aSwitch, M::aThreshold})},
        {1, 1, {}, Items(measure, {M::aStart, M::aWidth})},
        {1, 2, Text::ReceiverPage, Items(pulrec, {P::Filter})},
        {2, 0, Text::DacTcgPage, Items(pulrec, {P::DacMode, P::DacCurve})},
        {2, 1, {}, OnlyIf(pulrec.GetIntValue(P::DacCurve) > 0, curve)},
        {2, 2, Text::MeasurePage, OnlyIf(lineSelected, WithIds(law, {IdProbeDelay})) + Items(measure, {M::MeasMode})},
        {2, 3, {}, WithIds(setup.GetGeometry(), {IdProbePos})},
        {3, 0, Text::EmitPage, WithIds(law, {1028, 1020})},  // start, aperture
        {3, 1, {}, WithIds(law, {1024, 1023})},              // incidence, focal depth
        {3, 2, Text::ReceivePage, WithIds(law, {1071, 1063})},
        {3, 3, {}, WithIds(law, {1067, 1066})},
    };
}

std::vector<Cell> CellsOf(const CConvPulrec& channel) {
    using C = CConvPulrec;
    const auto items = [&](std::initializer_list<int> which) { return Items(channel, which); };
    const bool filter = channel.GetIntValue(C::Filter) == 1;
    const bool curve = channel.GetIntValue(C::DacCurve) > 0;
    const bool dbPerMm = channel.GetValue(C::DbPerMm) > CPulrec::LeastDbPerMm;
    return {
        {0, 0, Text::BasicsPage, items({C::Gain, C::Reject, C::UsVelocity})},
        {0, 1, {}, items({C::Range, C::DisplayDelay})},
        {0, 2, Text::PulserPage, items({C::PulserMode, C::Prf})},
        {0, 3, {}, items({C::PulseWidth, C::FiringLevel})},
        {1, 0, Text::GateA, items({C::aSwitch, C::aThreshold})},
        {1, 1, {}, items({C::aStart, C::aWidth})},
        {1, 2, Text::ReceiverPage, items({C::Filter}) + OnlyIf(filter, items({C::LowCut}))},
        {1, 3, {}, OnlyIf(filter, items({C::HighCut})) + items({C::Display})},
        {2, 0, Text::DacTcgPage, items({C::DacMode, C::DacCurve}) + OnlyIf(curve, items({C::Curve1, C::Curve3}))},
        {2, 1, {}, OnlyIf(curve, items({C::DacPoints, C::Curve2}) + OnlyIf(dbPerMm, items({C::DbPerMm})))},
        {2, 2, Text::MeasurePage, items({C::ProbeDelay, C::MeasMode})},
    };
}

}  // namespace

void CCTL_ScanObject::Print(CPrinter& printer) {
    m_view->RefreshSelectedLine();  // a live A-scan is one frame behind the readouts
    PrintHead(printer, GetTitle(), m_view->CreateViewBitmap());
    const bool lineSelected = m_view->GetSelectedLine().has_value();
    if (lineSelected) {
        const QImage aScan = m_aScan.CreatePrintBitmap();
        printer.BeginTable({60, 60}, {AScanWidth * HeightPerWidth(aScan)});
        PrintPicture(printer, aScan, AScanWidth);
        printer.SelectCell(0, 1);
        m_view->PrintReadouts(printer, 11);
        printer.EndTable();
    }
    PrintCells(printer, {40, 40, 40, 40}, {15, 15, 15, 15}, CellsOf(GetScanSetup(), lineSelected));
    using S = CScanParamsSector;
    const QStringList sector = Items(*m_setup->GetScanParams(), {S::MinAngle, S::MaxAngle, S::AngleInc});
    PrintCells(printer, {80, 40}, {20}, {{0, 0, Text::InspectionParameters, sector}});
    PrintSource(printer, GetScanName(), m_setup->GetName(true));
}

void CCTL_ConvScanObject::Print(CPrinter& printer) {
    PrintHead(printer, GetTitle(), m_aScan.CreatePrintBitmap());
    PrintCells(printer, {40, 40, 40, 40}, {20, 15, 15}, CellsOf(m_channel));
    PrintSource(printer, Paths::FileName(m_path), m_path);
}
