// The two questions before a report. Each lives on its caller's stack for one run above the grey layer.
#pragma once

#include "report/ReportTarget.h"
#include "ui/TwoChoices.h"

// Asks where a report is to go: to that printer or into a Word document. Run by the questions of `ReportTarget.h`.
class CDLG_PrintTypeSel : public CDLGT_TwoChoices {
 public:
    enum Choice { Printer, Word };

    explicit CDLG_PrintTypeSel(ReportPrinter printer, CWnd* parent = nullptr);
    std::optional<Choice> GetChoice() const { return GetAnswer<Choice>(); }

 protected:
    bool OnInitDialog() override;

 private:
    const ReportPrinter m_printer;
};

// Asks which of two reports is wanted, never where it goes. The small forms of the review screens run it above the grey
// layer when both of their print commands are enabled.
class CDLG_PPPrintSel : public CDLGT_TwoChoices {
 public:
    enum Mode { MapOrAll = 1, GraphicsOrReport = 2, SelectedOrAll = 3 };
    enum Choice { First, Second };

    explicit CDLG_PPPrintSel(Mode mode, CWnd* parent = nullptr);
    std::optional<Choice> GetChoice() const { return GetAnswer<Choice>(); }

 protected:
    bool OnInitDialog() override;

 private:
    Mode m_mode;
};
