// The table of screens: which number stands for which class. The main dialog asks it; a new screen is entered here and
// nowhere else.
#pragma once

#include "ui/ChildDialog.h"

struct NextScreen {
    int number;
    // For the preview: it shows a B-scan set that was opened from a file; it was reached back from the live B-scan
    // screen.
    bool fromSet = false;
    bool fromLive = false;
};

bool IsScreen(int number);

// The live screens would stay empty without the instrument.
bool NeedsLink(int screen);

// Not yet created as a window.
OwnedWindow<CChildDialog> MakeScreen(const NextScreen& screen, CWnd* parent);
