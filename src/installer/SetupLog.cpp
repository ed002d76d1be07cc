#include "installer/SetupLog.h"

#include "installer/SetupFiles.h"

namespace {
// How lines begin. A file's two zeros say that it lies in the target folder and is shared with no other program.
constexpr QLatin1String TitleLine("Title="), ExeLine("Exe="), FileLine("0,0,"), ShortcutLine("3,");
}  // namespace

QString SetupLog::PathIn(const QString& folder) {
    return folder + "/setup.log";
}

std::optional<SetupLog> SetupLog::Read(const QString& folder) {
    const std::optional<QStringList> lines = ReadLines(PathIn(folder));
    if (!lines) return std::nullopt;
    SetupLog log;
    for (const QString& line : *lines) {
        if (line.startsWith(TitleLine)) log.title = line.mid(TitleLine.size());
        if (line.startsWith(ExeLine)) log.exeName = line.mid(ExeLine.size());
        if (line.startsWith(FileLine)) log.files += line.mid(FileLine.size());
        if (line.startsWith(ShortcutLine)) log.shortcuts += line.mid(ShortcutLine.size());
    }
    if (log.title.isEmpty() || log.exeName.isEmpty()) return std::nullopt;
    log.files.removeIf([](const QString& name) { return !StaysInFolder(name); });
    return log;
}

QString SetupLog::Write(const QString& folder) const {
    QStringList lines{TitleLine + title, ExeLine + exeName};
    for (const QString& file : files) lines += FileLine + file;
    for (const QString& shortcut : shortcuts) lines += ShortcutLine + shortcut;
    return WriteText(PathIn(folder), lines.join("\r\n") + "\r\n");
}
