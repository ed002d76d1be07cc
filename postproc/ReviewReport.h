// What the reports of the scan review and the map review have alike. Their builders call these with their CPrinter.
#pragma once

#include <QString>
#include <optional>

class CCTLT_BScan;
class CPrinter;
class ScanSetup;

// Paper, margins, page numbers, and the product's title above `title` on every page.
void BeginReviewReport(CPrinter& printer, const QString& title, float points);

// Four rows of the open table of four columns, from BASICS to RECEIVE. `lineSelected`: the set-up stands on one beam,
// whose range, delays and angles are listed too. `gateWidth`: false where gate A follows the beam's length.
void PrintSettingsRows(CPrinter& printer, const ScanSetup& setup, int firstRow, bool lineSelected, bool gateWidth);

void PrintSignatureAndPath(CPrinter& printer, const ScanSetup& setup);

// A new page with the view's colours. `depth`: the ends of a second scale.
void PrintColorPage(CPrinter& printer, const CCTLT_BScan& view, std::optional<std::pair<double, double>> depth = {});
