#include "bscan/BScanColors.h"

namespace {

// No data has to stand out from the palette's own colours.
constexpr ColorRef Grey = Rgb(224, 224, 224), Pink = Rgb(255, 224, 224), Yellow = Rgb(255, 255, 0);
constexpr std::array<ColorRef, PaletteTypeCount> NoDataColors{Grey, Grey, Pink, Yellow, Pink, Yellow};

BScanColors WithCodes(const ColorTable& levels, ColorRef noData) {
    return {levels, MakePalette(levels, {noData, Rgb(0, 0, 0), Rgb(255, 255, 255)})};
}

}  // namespace

BScanColors BScanColors::BuiltIn(int type, int colors, int origin, int interval) {
    return WithCodes(BuildPalette(type, colors, origin, interval, FallingGrey::RoundedUp),
                     NoDataColors[type >= 0 && type < PaletteTypeCount ? type : 0]);
}

BScanColors BScanColors::Custom(const ColorTable& table) {
    return WithCodes(table, Pink);
}
