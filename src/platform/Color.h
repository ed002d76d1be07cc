// Colours as the program's files and settings hold them: 0x00BBGGRR, red in the low byte.
#pragma once

#include <QColor>
#include <array>
#include <cstdint>

using ColorRef = uint32_t;

constexpr ColorRef Rgb(int red, int green, int blue) {
    return static_cast<ColorRef>(red & 255) | static_cast<ColorRef>(green & 255) << 8 |
           static_cast<ColorRef>(blue & 255) << 16;
}
constexpr int RedOf(ColorRef c) {
    return int(c & 255);
}
constexpr int GreenOf(ColorRef c) {
    return int(c >> 8 & 255);
}
constexpr int BlueOf(ColorRef c) {
    return int(c >> 16 & 255);
}
constexpr QRgb ToQRgb(ColorRef c) {
    return qRgb(RedOf(c), GreenOf(c), BlueOf(c));
}
inline QColor ToQColor(ColorRef c) {
    return QColor(RedOf(c), GreenOf(c), BlueOf(c));
}
inline ColorRef FromQColor(const QColor& c) {
    return Rgb(c.red(), c.green(), c.blue());
}

// What dialogs and message boxes of the program are drawn in.
namespace HouseColor {
inline constexpr ColorRef Background = Rgb(228, 240, 255);
inline constexpr ColorRef Caption = Rgb(215, 233, 255);  // also behind the controls of scan views
inline constexpr ColorRef Label = Rgb(0, 0, 128);        // and thin frames
}  // namespace HouseColor

// The 256 colours through which a byte image is shown.
using Palette = std::array<QRgb, 256>;
