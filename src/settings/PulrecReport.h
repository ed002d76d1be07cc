// The report of the pulser-receiver dialog: the A-scan, what the gates read, and every value of the channel. No
// widgets.
#pragma once

#include <QImage>

class CPrinter;
class ScanSetup;

// Builds the whole report, with page set-up and header; the caller prints it. `source`: which channel or file it is.
void BuildPulrecReport(CPrinter& printer, const ScanSetup& setup, const QString& source, const QImage& aScan);
