#include "setup/WeldSide.h"

#include "base/LDBReader.h"

QString NameWithSide(WeldSide side, const QString& scanName) {
    if (side == NoSide) return scanName;
    return LangText(side == SideWest ? Text::West : Text::East) + QStringLiteral(" - ") + scanName;
}
