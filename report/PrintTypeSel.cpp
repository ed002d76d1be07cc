#include "report/PrintTypeSel.h"

#include <QFontMetrics>

#include "base/LDBReader.h"
#include "ui/TouchStyle.h"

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

// Lines that fit, broken between any two letters: names of printers have no blanks.
QStringList BreakName(QStringView name, const QFontMetrics& metrics, int width) {
    QStringList lines(1);
    for (const QChar letter : name) {
        if (metrics.horizontalAdvance(lines.back() + letter) > width) lines.append(QString());
        lines.back() += letter;
    }
    return lines;
}

// Too long a name loses its middle: many differ only at their end.
QString FitName(const QString& name, const QFont& font, int width, int mostLines) {
    const QFontMetrics metrics(font);
    QStringList lines = BreakName(name, metrics, width);
    for (qsizetype kept = name.size() / 2; lines.size() > mostLines; --kept)
        lines = BreakName(name.first(kept) + u'…' + name.last(kept), metrics, width);
    return lines.join(u'\n');
}

constexpr int LineWidth = 180;

// Below one line of text, in the smaller letters that a button uses for long captions.
QString FitButton(const QString& name) {
    return FitName(name, TouchStyle::Font(10.8), LineWidth, 3);
}

}  // namespace

CDLG_PrintTypeSel::CDLG_PrintTypeSel(ReportPrinter printer, CWnd* parent)
    : CDLGT_TwoChoices(Template, parent), m_printer(std::move(printer)) {}

bool CDLG_PrintTypeSel::OnInitDialog() {
    CDLGT_TwoChoices::OnInitDialog();
    SetCaption(LangText(Text::SelectPrintMode));
    SetAnswers((LangText(Text::PrintToPrinter) + u'\n' + FitButton(m_printer.name)).trimmed(),
               LangText(Text::PrintToWord));
    EnableFirst(!m_printer.name.isEmpty());
    if (m_printer.missing.isEmpty()) return false;
    SetNotice(LangText(Text::ChosenPrinterGone) + u'\n' + FitName(m_printer.missing, NoticeFont(), LineWidth, 3));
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
