#include "base/LDBReader.h"
#include "bscan/BScan.h"
#include "report/Printer.h"
#include "setup/ScanSetup.h"

void CCTLT_BScan::PrintReadouts(CPrinter& printer, float fontSize) {
    const std::vector<QString> values = GetSelectedLineReadouts();
    if (values.empty()) return;
    const std::array<QString, 8> names{LangText(Text::Angle), "T(A)", "s(A)", "t(A)", "a(A)", "V(A)", "H(A)", "VC(A)"};
    const bool gateOn = m_setup->GetMeasure()->GetIntValue(CBaseMeasure::aSwitch) != 0;
    printer.SetAlignment(PrintLeft);
    printer.SetFontStyle(0);
    printer.SetFontSize(fontSize);
    for (size_t i = 0; i < (gateOn ? values.size() : 1); ++i) {
        printer.AddText(names[i] + ": " + values[i]);
        printer.NewParagraph();
    }
}
