#include "cscan/MapColors.h"

#include "cscan/LevelImage.h"
#include "setup/ScanSetup.h"
#include "ui/ColorRepresentation.h"

void MapColors::Build(const ScanSetup* setup, bool dac, int type, int colors, int origin, int interval) {
    if (m_custom && setup) {
        const CColorRepresentation& own = *setup->GetColorRepresentation();
        m_levels = dac ? own.GetDacCustomTable() : own.GetLinearCustomTable();
    } else if (!m_custom && type >= 0 && type < PaletteTypeCount) {
        m_levels = BuildPalette(type, colors, origin, interval);
    }
    m_plain = MakePalette(m_levels, CodeColors);
    SetFilterLevel(m_filterLevel);
}

void MapColors::SetFilterLevel(int level) {
    m_filterLevel = std::clamp(level, 0, FilterOff);
    m_filtered = MakePalette(m_levels, CodeColors, GetFilterEnd());
}
