#include "tofd/TofdColors.h"

#include "base/AppState.h"
#include "platform/Registry.h"
#include "tofd/TofdImages.h"

namespace {
const QString LogicSetting = QStringLiteral("TOFDLogic");
const QString ColorSetting = QStringLiteral("TOFDColor");
const QString ContrastSetting = QStringLiteral("TOFDContrast");
}  // namespace

TofdColors TofdColors::Load() {
    const auto key = Registry::Open(ViewRegistryKey);
    if (!key) return {};
    return {.positive = key->Text(LogicSetting).toInt() == 1, .thermal = key->Text(ColorSetting).toInt() == 1};
}

void TofdColors::Save(int contrast) const {
    RegistryKey key = Registry::Create(ViewRegistryKey);
    key.WriteText(LogicSetting, QString::number(int{positive}));
    key.WriteText(ColorSetting, QString::number(int{thermal}));
    key.WriteText(ContrastSetting, QString::number(contrast));
}

Palette TofdColors::MakePalette() const {
    Palette palette;
    for (int level = 0; level <= LastLevel; ++level) {
        const int negative = rectified ? 254 - 2 * std::abs(level - ZeroLevel) : level;
        const int light = positive ? 255 - negative : negative;
        palette[size_t(level)] = thermal ? qRgb(255, light, 0) : qRgb(light, light, light);
    }
    palette[BlueLevel] = qRgb(0, 0, 255);
    palette[AbsentLevel] = qRgb(255, 255, 255);
    return palette;
}
