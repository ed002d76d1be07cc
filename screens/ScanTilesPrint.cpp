// PRINT ALL: an overview, a page for each tile that is shown, the weld, the palettes. Lengths are millimetres.
#include "base/LDBReader.h"
#include "panels/GeometryReport.h"
#include "panels/InstrumentReport.h"
#include "report/ReportParts.h"
#include "screens/ScanTiles.h"
#include "setup/ScanSetup.h"

namespace {

constexpr float OverlapHeight = 45;

void PrintHeading(CPrinter& printer, const QString& heading, float points = 16) {
    printer.SetFontSize(points);
    printer.SetFontStyle(FontBold);
    printer.AddText(heading);
    printer.SetAlignment(PrintCentred);
    printer.NewParagraph();
}

void PrintProbe(CPrinter& printer, Text label, const ScanSetup* setup) {
    if (!setup || setup->GetProbe()->GetName().isEmpty()) return;
    printer.SetFontStyle(FontBold);
    printer.AddText(LangText(label));
    printer.SetFontStyle(FontRegular);
    printer.AddText(u' ' + setup->GetProbe()->GetName() + u'\n');
    if (const auto extender = DescribeExtender(*setup)) printer.AddText(QString(16, u' ') + *extender + u'\n');
}

// What all scans share.
void PrintPulserReceiver(CPrinter& printer, const ScanSetup& setup) {
    const auto lines = [&](std::initializer_list<int> ids) {
        QStringList texts;
        for (const int id : ids)
            if (const CPulrecParam* param = setup.FindParam(id)) texts << param->GetNameValueText();
        return texts;
    };
    constexpr int Display = 1019, Filter = 1031, Highest = 1032, Lowest = 1033, FiringLevel = 1034, Prf = 1047,
                  PulseWidth = 1061, Reject = 1074, Velocity = 1081;
    printer.BeginTable({40, 40, 40, 40}, {20, 20});
    PrintCell(printer, 0, 0, LangText(Text::BasicsPage), lines({Reject, Velocity}));
    PrintCell(printer, 0, 2, LangText(Text::PulserPage), lines({Prf, PulseWidth, FiringLevel}));
    PrintCell(printer, 1, 0, LangText(Text::ReceiverPage), lines({Filter, Lowest}));
    PrintCell(printer, 1, 1, {}, lines({Highest, Display}));
    printer.EndTable();
}

}  // namespace

void CScanTiles::PrintAll() {
    const WindowHandle dialog = m_dialog.Handle();
    const ReportTarget target = AskForReportTarget(&m_dialog);
    if (!target || !dialog.IsWindow()) return;
    CPrinter printer(target);
    Print(printer);
    printer.Print();
}

void CScanTiles::Print(CPrinter& printer) {
    printer.SetPageSetup(false, false, 25, 20, 25, 20);
    printer.SetPageCount(0, m_list.GetTileCount() + 3);
    printer.BeginTitle();
    PrintHeading(printer, ProductTitle(), 22);
    if (m_review) PrintHeading(printer, LangText(Text::SectorScanReport), 22);
    printer.EndTitle();

    PrintOverview(printer);
    m_list.PrintTilePages(printer);
    printer.AddPageBreak();
    PrintWeldGeometry(printer, *ListSetups().front(), LangText(Text::WeldParameters), false);
    printer.AddPageBreak();
    PrintHeading(printer, LangText(Text::ColorPalette));
    printer.SetFontSize(10);
    m_list.PrintPaletteLegends(printer, m_useDac.IsChecked());
}

void CScanTiles::PrintOverview(CPrinter& printer) {
    PrintHeading(printer, LangText(Text::Overlap));
    if (const QImage picture = m_overlap->GetImageBitmap(); !picture.isNull()) {
        const float width = OverlapHeight * static_cast<float>(picture.width()) / static_cast<float>(picture.height());
        printer.AddPicture(picture.copy(), width, OverlapHeight, PrintCentred);
    }
    printer.SetFontSize(9);
    printer.AddText({});
    printer.SetAlignment(PrintLeft);
    printer.NewParagraph();
    PrintProbe(printer, Text::SelectedWestProbe, m_scans.front().setup);
    PrintProbe(printer, Text::SelectedEastProbe, m_scans[MostScansPerSide].setup);
    printer.NewParagraph();
    PrintPulserReceiver(printer, *ListSetups().front());
    if (m_tofd) m_tofd->Print(printer);
}
