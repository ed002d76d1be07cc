// The colours of a B-scan image: those of the levels, and behind them no data, black and white. Views and overlaps each
// keep one set.
#pragma once

#include "setup/PaletteBuilder.h"

struct BScanColors {
    static BScanColors BuiltIn(int type, int colors, int origin, int interval);  // as BuildPalette
    static BScanColors Custom(const ColorTable& table);

    // For a view without echoes: what its beams reach has the colour of silence, dark enough to be seen on white in the
    // sun and light enough for the weld's black lines.
    Palette GetReachPalette() const;

    ColorTable levels{};
    Palette palette{};
};
