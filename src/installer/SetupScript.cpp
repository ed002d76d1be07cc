#include "installer/SetupScript.h"

#include "installer/Places.h"
#include "installer/SetupFiles.h"

namespace {

QString ExpandTarget(const QString& value) {
    constexpr QLatin1String ProgramFiles("$(ProgramFiles)");
    return value.startsWith(ProgramFiles) ? Places::ProgramFiles() + value.mid(ProgramFiles.size()) : value;
}

// Other keys mean nothing here; among them is "group", since menus have no folders of a maker.
bool ReadScriptKey(const QString& line, SetupScript& script) {
    const QString key = line.section(u'=', 0, 0).trimmed().toLower();
    const QString value = line.section(u'=', 1).trimmed();
    if (key == u"title") script.title = value;
    if (key == u"version") script.version = value;
    if (key == u"exename") script.exeName = value;
    if (key == u"target") script.target = ExpandTarget(value);
    if (key == u"autostart") script.autostart = value == u"1";
    if (key == u"uninstall") script.uninstall += value;
    return !key.isEmpty() && !value.isEmpty();
}

// Name, name at the target, kind of destination, shared, kept at removal, version. Only the names are of use: all files
// go into the target folder, and are always copied and logged.
bool ReadScriptRow(const QString& line, SetupScript& script) {
    constexpr int Columns = 6, LastDestination = 4;
    const QStringList columns = line.split(u',');
    if (columns.size() < Columns) return false;
    const int destination = columns[2].trimmed().toInt();
    SetupFile file{columns[0].trimmed(), columns[1].trimmed()};
    if (file.target.isEmpty()) file.target = file.name;
    script.files.push_back(file);
    return destination >= 0 && destination <= LastDestination && StaysInFolder(file.name) && StaysInFolder(file.target);
}

}  // namespace

std::optional<SetupScript> ReadSetupScript(const QString& path) {
    SetupScript script;
    QString section;
    for (const QString& written : ReadLines(path).value_or(QStringList())) {
        const QString line = written.trimmed();
        if (line.isEmpty() || line.startsWith(u"//")) continue;
        bool understood = true;
        if (line.startsWith(u'[')) {
            understood = line.contains(u']');
            section = line.mid(1).section(u']', 0, 0);
        } else if (section == u"Global") {
            understood = ReadScriptKey(line, script);
        } else if (section == u"Files") {
            understood = ReadScriptRow(line, script);
        }
        if (!understood) return std::nullopt;
    }
    if (script.title.isEmpty() || script.target.isEmpty() || ProgramFile(script).isEmpty()) return std::nullopt;
    return script;
}

QString ProgramFile(const SetupScript& script) {
    for (const SetupFile& file : script.files)
        if (file.name.compare(script.exeName, Qt::CaseInsensitive) == 0) return file.target;
    return {};
}
