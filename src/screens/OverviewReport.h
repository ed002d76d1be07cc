// What the first pages of the reports on several scans have in common: those of the tiles and of a C-scan result.
#pragma once

#include <QString>

class CPrinter;
class ScanSetup;

void PrintHeading(CPrinter& printer, const QString& heading, float points = 16);  // bold and centred
// The probes of the first scan of each side (none: no scan there), and the pulser and receiver that all scans share.
void PrintSharedSettings(CPrinter& printer, const ScanSetup* west, const ScanSetup* east, const ScanSetup& first);
