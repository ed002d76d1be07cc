// Where an installation goes: root installs for everybody, any other user into his home folder. A drive C: that is
// named by KVORL_DRIVE_C is a world of its own, for root as well: nothing outside it is touched or looked for.
#pragma once

#include <QMap>
#include <QStringList>
#include <optional>

namespace Places {

bool AreForEverybody();

QString ProgramFiles();  // in the program's own form of paths; all below are native
QString Menu();
QString Autostart();
std::optional<QString> Desktop();  // there is no common one, and not every user has one
QStringList VisibleMenus();        // the own one first

// The home folders, by name, of those who install for everybody: of root, or of the user who became root.
QMap<QString, QString> HomesOfAdministrators();
QString MenuIn(const QString& home);

}  // namespace Places
