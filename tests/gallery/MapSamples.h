// The gallery's page of map dialogs: filter, gain change and gain corrections of a stored scan.
#pragma once

#include <memory>
#include <vector>

#include "ui/BaseDialog.h"

class ScanSetup;

std::unique_ptr<CBaseDialog> MakeMapsDialog(CWnd& page);

struct MapSample {
    const char* file;
    std::shared_ptr<ScanSetup> setup;
    std::shared_ptr<CBaseDialog> dialog;
};
std::vector<MapSample> MapSamples();  // each of the dialogs, for a picture
