// The gain corrections of a set-up in words: for the two dialogs that show them, and on paper. A set-up with a weld has
// one for each angle, the others one for each shot.
#pragma once

#include <QString>
#include <vector>

class CPrinter;
class ScanSetup;

struct GainCorrLine {
    QString place;  // angle, or first element of the aperture
    QString gain;
};

std::vector<GainCorrLine> ListGainCorrections(const ScanSetup& setup);
QString GetGainCorrTitle(const ScanSetup& setup);
// The title, and behind it the probe's extender when it has one.
QString WithExtender(const QString& title, const ScanSetup& setup);

// The whole report. `source`: whose corrections they are, `date`: of its recording.
void PrintGainCorrections(CPrinter& printer, const ScanSetup& setup, const QString& source, const QString& date);
