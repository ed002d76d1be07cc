#include "panels/WeldLines.h"

#include "base/LDBReader.h"
#include "setup/ParamCollection.h"

QStringList ValueLines(const CParamCollection& values, std::span<const int> ids, bool spaced) {
    QStringList lines;
    for (const int id : ids) {
        if (const CPulrecParam* item = values.FindById(id)) lines << item->GetCaptionText(spaced);
    }
    return lines;
}

std::array<QStringList, 2> AsymmetricBevelLines(const CParamCollection& weld) {
    constexpr std::array Gap{1132};
    constexpr std::array West{1144, 1146, 1148, 1150, 1152, 1154, 1156, 1158};  // N, T, C, G, four angles
    constexpr std::array East{1145, 1147, 1149, 1151, 1153, 1155, 1157, 1159};

    std::array<QStringList, 2> columns{ValueLines(weld, Gap, false), QStringList(QString())};
    for (const QString& line : ValueLines(weld, West, false)) columns[0] << LangText(Text::WestPlate) + u' ' + line;
    for (const QString& line : ValueLines(weld, East, false)) columns[1] << LangText(Text::EastPlate) + u' ' + line;
    return columns;
}
