#include "base/LDBReader.h"
#include "bscan/BScan.h"
#include "bscan/BeamReadouts.h"
#include "report/Printer.h"
#include "setup/ScanSetup.h"

void PrintBeamReadouts(CPrinter& printer, std::span<const QString> values, bool gateOn, float fontSize) {
    if (values.empty()) return;
    const std::array<QString, 8> names{LangText(Text::Angle), "T(A)", "s(A)", "t(A)", "a(A)", "V(A)", "H(A)", "VC(A)"};
    printer.SetAlignment(PrintLeft);
    printer.SetFontStyle(0);
    printer.SetFontSize(fontSize);
    for (size_t i = 0; i < (gateOn ? std::min(values.size(), names.size()) : 1); ++i) {
        printer.AddText(names[i] + ": " + values[i]);
        printer.NewParagraph();
    }
}

void CCTLT_BScan::PrintReadouts(CPrinter& printer, float fontSize) {
    const bool gateOn = m_setup && m_setup->GetMeasure()->GetIntValue(CBaseMeasure::aSwitch) != 0;
    PrintBeamReadouts(printer, GetSelectedLineReadouts(), gateOn, fontSize);
}
