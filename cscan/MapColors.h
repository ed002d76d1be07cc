// The colours of a map's levels, with and without the amplitude filter. Map view and end view each keep one set.
#pragma once

#include "ui/PaletteBuilder.h"

class ScanSetup;

class MapColors {
 public:
    MapColors() { Build(nullptr, false, PaletteColdToHot, 255, 1, 1); }

    void SetCustom(bool on) { m_custom = on; }  // from the next Build on: the set-up's own table, whatever the type
    // Nothing changes for a type outside 0 to 5, or for custom colours without a set-up.
    void Build(const ScanSetup* setup, bool dac, int type, int colors, int origin, int interval);
    void SetFilterLevel(int level);  // FilterOff and above: none

    int GetFilterLevel() const { return m_filterLevel; }
    int GetFilterEnd() const { return FilterEnd(m_levels, m_filterLevel); }  // the first level that is hidden
    const Palette& GetPlain() const { return m_plain; }
    const Palette& GetFiltered() const { return m_filtered; }

 private:
    ColorTable m_levels{};
    Palette m_plain{}, m_filtered{};
    int m_filterLevel = FilterOff;
    bool m_custom = false;
};
