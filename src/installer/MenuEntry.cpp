#include "installer/MenuEntry.h"

#include <QRegularExpression>

#include "installer/SetupFiles.h"

namespace {

QString EntryValue(QString text) {
    return text.replace("\\", "\\\\");
}

// One word of a command line, whatever it holds.
QString EntryCommand(QString path) {
    path.replace(QRegularExpression(R"((["`$\\]))"), R"(\\1)").replace("%", "%%");
    return EntryValue(u'"' + path + u'"');
}

}  // namespace

QString MenuEntryText(const InstalledProduct& product, const QString& program) {
    const QString in = product.folder + u'/';
    return QStringLiteral(
               "[Desktop Entry]\n"
               "Type=Application\n"
               "Name=%1\n"
               "Exec=%2\n"
               "Path=%3\n"
               "Icon=%3/%4.svg\n"
               "Categories=Science;Engineering;\n"
               "StartupWMClass=%4\n"
               "Actions=Uninstall;\n"
               "X-KORVEL-Application=%4\n"
               "[Desktop Action Uninstall]\n"
               "Name=Uninstall\n"
               "Exec=%5\n")
        .arg(EntryValue(product.title), EntryCommand(in + program), EntryValue(product.folder),
             EntryValue(product.name), EntryCommand(in + UninstallerName));
}

std::optional<InstalledProduct> ReadMenuEntry(const QString& path) {
    InstalledProduct product{{}, {}, {}, path};
    QString group;
    for (const QString& line : ReadLines(path).value_or(QStringList())) {
        if (line.startsWith(u'[')) group = line.trimmed();
        if (group != u"[Desktop Entry]") continue;
        const QString key = line.section(u'=', 0, 0).trimmed();
        const QString value = line.section(u'=', 1).trimmed().replace("\\\\", "\\");
        if (key == u"X-KORVEL-Application") product.name = value;
        if (key == u"Name") product.title = value;
        if (key == u"Path") product.folder = value;
    }
    if (product.name.isEmpty() || !product.folder.startsWith(u'/')) return std::nullopt;
    if (product.title.isEmpty()) product.title = product.name;
    return product;
}
