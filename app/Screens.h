// The table of screens: which number stands for which class, and which screen follows when one ends. The main dialog
// asks it; a new screen is entered here and nowhere else.
#pragma once

#include <optional>

#include "base/ChildDialog.h"

enum ScreenNumber {
    ScreenConnect = 1,
    ScreenLargeMenu = 2,
    ScreenPicker = 3,
    ScreenPreview = 4,
    ScreenLiveBScan = 5,
    ScreenLiveCScan = 6,
    ScreenPostprocessing = 7
};

// How a screen ends, as CChildDialog::SwitchScreen tells it.
enum ScreenChoice { ChoiceBack = 1, ChoiceNext = 2, ChoiceAlternative = 3 };

struct NextScreen {
    int number;
    // For the preview: it shows a B-scan set that was opened from a file; it was reached back from the live B-scan
    // screen.
    bool fromSet = false;
    bool fromLive = false;
};

// None: that choice doesn't leave the screen.
std::optional<NextScreen> GetNextScreen(int from, int choice);

// The live screens would stay empty without the instrument.
bool NeedsLink(int screen);

// Not yet created as a window.
OwnedWindow<CChildDialog> MakeScreen(const NextScreen& screen, CWnd* parent);
