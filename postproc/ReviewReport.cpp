#include "postproc/ReviewReport.h"

#include "base/LDBReader.h"
#include "bscan/BScan.h"
#include "panels/InstrumentReport.h"
#include "report/ReportParts.h"
#include "setup/ScanSetup.h"
#include "ui/ColorRepresentation.h"

namespace {

enum Id {
    GateSwitch = 1000,
    GateStart = 1005,
    GateThreshold = 1006,
    GateWidth = 1007,
    DacMode = 1013,
    DacPoints = 1014,
    DbPerMm = 1015,
    DisplayDelay = 1018,
    Display = 1019,
    EmitAperture = 1020,
    EmitFocalDepth = 1023,
    EmitIncidence = 1024,
    EmitStart = 1028,
    Filter = 1031,
    FrequencyMax = 1032,
    FrequencyMin = 1033,
    FiringLevel = 1034,
    Gain = 1037,
    MeasMode = 1041,
    Prf = 1047,
    ProbeDelay = 1049,
    PulserMode = 1060,
    PulseWidth = 1061,
    Range = 1062,
    RcvAperture = 1063,
    RcvFocalDepth = 1066,
    RcvIncidence = 1067,
    RcvStart = 1071,
    Reject = 1074,
    Velocity = 1081
};

QStringList DescribeCurve(const ScanSetup& setup, Text name, CPulrec::Item item) {
    const int decibels = setup.GetDacMode() == CPulrec::DacOn ? setup.GetPulrec()->GetIntValue(item) : 0;
    return {LangText(name) + u'=' +
            (decibels ? QString::asprintf("%+d ", decibels) + LangText(Text::Decibel) : LangText(Text::Off))};
}

}  // namespace

void BeginReviewReport(CPrinter& printer, const QString& title, float points, int pages) {
    printer.SetPageSetup(false, false, 25, 20, 25, 20);
    printer.SetPageCount(0, pages);
    printer.BeginTitle();
    printer.SetAlignment(PrintCentred);
    printer.SetFontSize(points);
    printer.SetFontStyle(FontBold);
    printer.AddText(ProductTitle() + u'\n' + title);
    printer.EndTitle();
}

void PrintSettingsRows(CPrinter& printer, const ScanSetup& setup, int firstRow, bool lineSelected, bool gateWidth) {
    const auto list = [&](std::initializer_list<int> ids, bool wanted = true) {
        return wanted ? ListParams(setup, ids) : QStringList();
    };
    const bool hasCurve = setup.GetDacMode() == CPulrec::DacOn || setup.GetDacMode() == CPulrec::DacUpdate;
    const QStringList curve = list({DacPoints}) + DescribeCurve(setup, Text::Curve2, CPulrec::Curve2) +
                              list({DbPerMm}, setup.GetPulrec()->GetValue(CPulrec::DbPerMm) > CPulrec::LeastDbPerMm);
    const std::pair<std::optional<Text>, QStringList> cells[] = {
        {Text::BasicsPage, list({Gain, Reject, Velocity})},
        {{}, list({Range, DisplayDelay}, lineSelected)},
        {Text::PulserPage, list({PulserMode, Prf, PulseWidth})},
        {{}, list({FiringLevel})},
        {Text::GateA, list({GateSwitch, GateThreshold})},
        {{}, list({GateStart}) + list({GateWidth}, gateWidth)},
        {Text::ReceiverPage, list({Filter, FrequencyMin})},
        {{}, list({FrequencyMax, Display})},
        {Text::DacTcgPage, list({DacMode}) + DescribeCurve(setup, Text::Curve1, CPulrec::Curve1) +
                               DescribeCurve(setup, Text::Curve3, CPulrec::Curve3)},
        {{}, hasCurve ? curve : QStringList()},
        {Text::MeasurePage, list({ProbeDelay}, lineSelected) + list({MeasMode})},
        {{}, {}},
        {Text::EmitPage, list({EmitStart, EmitAperture})},
        {{}, list({EmitIncidence}, lineSelected) + list({EmitFocalDepth})},
        {Text::ReceivePage, list({RcvStart, RcvAperture})},
        {{}, list({RcvIncidence}, lineSelected) + list({RcvFocalDepth})},
    };
    for (int i = 0; i < std::ssize(cells); ++i)
        PrintCell(printer, firstRow + i / 4, i % 4, cells[i].first ? LangText(*cells[i].first) : QString(),
                  cells[i].second);
}

void PrintSignatureAndPath(CPrinter& printer, const ScanSetup& setup) {
    printer.SetFontSize(8);
    printer.SetFontStyle(FontRegular);
    printer.AddText(QStringLiteral("\n"));
    printer.SetAlignment(PrintLeft);
    PrintSignatureBlock(printer);
    printer.SetFontSize(7);
    printer.SetFontStyle(FontItalic);
    printer.AddText(setup.GetName(true));
    printer.NewParagraph();
}

void PrintColorPage(CPrinter& printer, const CCTLT_BScan& view, std::optional<std::pair<double, double>> depth) {
    const CColorRepresentation& colors = *view.GetSetup()->GetColorRepresentation();
    const bool dac = view.GetDacMode();
    printer.AddPageBreak();
    PrintColorScale(printer, {.metric = view.GetSetup()->IsMetric(),
                              .colors = view.GetColorTable(),
                              .dac = dac,
                              .upper = dac ? colors.GetMaxDbDac() : colors.GetMaxDb(),
                              .lower = dac ? colors.GetMinDbDac() : colors.GetMinDb(),
                              .depth = depth});
}
