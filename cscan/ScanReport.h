// The texts of a C-scan's report: the settings that it was recorded with, and its marks. The result review calls them
// with its printer; the picture of the strips comes from the collection.
#pragma once

#include <QString>
#include <functional>

class CPrinter;
struct CScanRecord;
struct CScanVolume;

struct SetupReportOptions {
    QString source;        // the result's path, at the foot of each section
    bool newPage = true;   // else the first section ends the page that is open
    bool compact = false;  // with fewer empty lines
};
// A section for each set-up and each TOFD by phased array, two for each TOFD channel, one for each pulse-echo channel;
// two to a page.
void PrintSetupReport(CPrinter& printer, const CScanRecord& scan, const SetupReportOptions& options);

// Below the strips: which places they lack, and what their signs mean.
void PrintWhatWasScanned(CPrinter& printer, const CScanRecord& scan);

// The same for the map of one scan: "Not scanned: 25 - 38, 118 - 150 mm"; empty if nothing is missing.
QString DescribeMissedPositions(const CScanVolume& volume, bool metric);  // it has its A-scans
QString DescribeMissedPositions(const CScanVolume& volume, bool metric, const std::function<bool(int)>& isMissed);

// Begins on the page that is open. Without marks it says so.
void PrintMarks(CPrinter& printer, const CScanRecord& scan, int perPage);
