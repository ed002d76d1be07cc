#include "installer/Places.h"

#include <pwd.h>
#include <unistd.h>

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include "platform/Paths.h"

namespace {

constexpr QLatin1String CommonMenu("/usr/local/share/applications");

bool HasNamedDrive() {
    return !qEnvironmentVariableIsEmpty("KVORL_DRIVE_C");
}

QString PersonalFolder(QStandardPaths::StandardLocation location, const char* onNamedDrive) {
    return HasNamedDrive() ? Paths::ToNative(QLatin1String(onNamedDrive)) : QStandardPaths::writableLocation(location);
}

}  // namespace

bool Places::AreForEverybody() {
    return geteuid() == 0 && !HasNamedDrive();
}

QString Places::ProgramFiles() {
    return AreForEverybody() ? Paths::Known(KnownFolder::ProgramFiles) : QStringLiteral("C:\\.local\\opt");
}

QString Places::Menu() {
    if (AreForEverybody()) return CommonMenu;
    return PersonalFolder(QStandardPaths::ApplicationsLocation, "C:\\.local\\share\\applications");
}

QString Places::Autostart() {
    if (AreForEverybody()) return QStringLiteral("/etc/xdg/autostart");
    return PersonalFolder(QStandardPaths::GenericConfigLocation, "C:\\.config") + "/autostart";
}

std::optional<QString> Places::Desktop() {
    QString folder = PersonalFolder(QStandardPaths::DesktopLocation, "C:\\Desktop");
    // Whoever wants no desktop folder names his home as that.
    if (AreForEverybody() || !QFileInfo(folder).isDir() || QDir(folder) == QDir::home()) return std::nullopt;
    return folder;
}

QStringList Places::VisibleMenus() {
    if (AreForEverybody() || HasNamedDrive()) return {Menu()};
    return {Menu(), CommonMenu};
}

QMap<QString, QString> Places::HomesOfAdministrators() {
    QMap<QString, QString> homes;
    if (!AreForEverybody()) return homes;
    // `sudo` names the user in SUDO_USER, `su` leaves his name in LOGNAME.
    for (const QByteArray& name : {qgetenv("SUDO_USER"), qgetenv("LOGNAME"), QByteArray(getlogin())})
        if (const passwd* user = getpwnam(name.constData()))
            homes[QFile::decodeName(name)] = QFile::decodeName(user->pw_dir);
    return homes;
}

QString Places::MenuIn(const QString& home) {
    return home + "/.local/share/applications";
}
