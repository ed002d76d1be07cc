#include "ui/DialogFonts.h"

#include "base/LDBReader.h"

namespace {

QFont MakeFont(int pixels, bool bold) {  // pixels at 96 dpi
    QFont font;
    if (const QString family = LanguageDatabase().FontFamily(0); !family.isEmpty()) font.setFamily(family);
    font.setPixelSize(pixels);
    font.setBold(bold);
    return font;
}

}  // namespace

QFont DialogBoldFont() {
    return MakeFont(11, true);
}

QFont DialogFont() {
    return MakeFont(11, false);
}

QFont DialogBoldFont9() {
    return MakeFont(12, true);
}

QFont CaptionFont() {
    return MakeFont(14, true);
}
