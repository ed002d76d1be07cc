// The colours of a map's levels, with and without the amplitude filter. Map view and end view each keep one set.
#pragma once

#include "setup/PaletteBuilder.h"

class MapColors {
 public:
    MapColors() { SetLevels(BuildPalette(PaletteColdToHot, 255, 1, 1)); }

    void SetLevels(const ColorTable& levels);
    void SetFilterLevel(int level);  // FilterOff and above: none

    int GetFilterLevel() const { return m_filterLevel; }
    int GetFilterEnd() const { return FilterEnd(m_levels, m_filterLevel); }  // the first level that is hidden
    const Palette& GetPlain() const { return m_plain; }
    const Palette& GetFiltered() const { return m_filtered; }

 private:
    ColorTable m_levels{};
    Palette m_plain{}, m_filtered{};
    int m_filterLevel = FilterOff;
};
