// The dialogs with which the C-scan and B-scan reviews change how a map is shown, or look at its gain corrections. Each
// runs over the grey layer.
#pragma once

#include <optional>

#include "setup/PaletteBuilder.h"

class CWnd;
class ScanSetup;

// Depths are in the set-up's unit.
struct MapFilter {
    int level = FilterOff;
    float top = 0, bottom = 0;
};

struct FilterScale {
    const Palette& colors;  // of the levels 0 to 252
    bool dac;               // the map is relative to the DAC curve
    float start, end;       // depths of the volume
};

// None: cancelled.
std::optional<MapFilter> AskMapFilter(CWnd* parent, const ScanSetup& setup, const FilterScale& scale,
                                      const MapFilter& now);
// True: the set-up has another gain; nothing was computed anew. `recordedGain` (dB) sets the limits.
bool AskScanGain(CWnd* parent, ScanSetup& setup, float recordedGain);
// On paper, `source`: whose corrections they are, `date`: of its recording.
void ShowGainCorrection(CWnd* parent, const ScanSetup& setup, const QString& source, const QString& date);
