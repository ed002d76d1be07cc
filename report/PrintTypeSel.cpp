#include "report/PrintTypeSel.h"

#include "base/LDBReader.h"

namespace {

constexpr auto Items = CDLGT_TwoChoices::MakeItems(1010, 1011);
const DialogTemplate Template = {207, "", CDLGT_TwoChoices::ClientSize, Items};

struct ModeTexts {
    CDLG_PPPrintSel::Mode mode;
    Text first, second;
};
constexpr ModeTexts Modes[] = {
    {CDLG_PPPrintSel::MapOrAll, Text::CurrentMap, Text::All},
    {CDLG_PPPrintSel::GraphicsOrReport, Text::GraphicsOnly, Text::WholeReport},
    {CDLG_PPPrintSel::SelectedOrAll, Text::PrintSelected, Text::PrintAll},
};

}  // namespace

CDLG_PrintTypeSel::CDLG_PrintTypeSel(ReportPrinter printer, CWnd* parent)
    : CDLGT_TwoChoices(Template, parent), m_printer(std::move(printer)) {}

bool CDLG_PrintTypeSel::OnInitDialog() {
    CDLGT_TwoChoices::OnInitDialog();
    SetCaption(LangText(Text::SelectPrintMode));
    SetAnswers((LangText(Text::PrintToPrinter) + u'\n' + m_printer.name).trimmed(), LangText(Text::PrintToWord));
    EnableFirst(!m_printer.name.isEmpty());
    if (m_printer.chosenIsGone) SetNotice(LangText(Text::ChosenPrinterGone));
    return false;
}

CDLG_PPPrintSel::CDLG_PPPrintSel(Mode mode, CWnd* parent) : CDLGT_TwoChoices(Template, parent), m_mode(mode) {}

bool CDLG_PPPrintSel::OnInitDialog() {
    CDLGT_TwoChoices::OnInitDialog();
    SetCaption(LangText(Text::SelectPrintMode));
    for (const ModeTexts& texts : Modes)
        if (texts.mode == m_mode) SetAnswers(LangText(texts.first), LangText(texts.second));
    return false;
}
