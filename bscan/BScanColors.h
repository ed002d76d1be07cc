// The colours of a B-scan image: those of the levels, and behind them no data, black and white. Views and overlaps each
// keep one set.
#pragma once

#include "setup/PaletteBuilder.h"

struct BScanColors {
    static BScanColors BuiltIn(int type, int colors, int origin, int interval);  // as BuildPalette
    static BScanColors Custom(const ColorTable& table);

    ColorTable levels{};
    Palette palette{};
};
