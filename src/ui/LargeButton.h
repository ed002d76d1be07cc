// A touch button for whole pages of choices, about 180 x 110: larger caption, icon above it. The large menu uses it.
#pragma once

#include "ui/SmallButton.h"

class CLargeButton : public CSmallButton {
 public:
    CLargeButton() {
        SetIconAbove();
        SetFontSize(12);
    }
    static constexpr int IconSize = 48;  // largest icon, in pixels
};
