// The .desktop file that starts an installed program from menu, desktop or autostart. In the menu it is also the record
// that the program is installed, and offers "Uninstall". Written and read by the installation.
#pragma once

#include <QString>
#include <optional>

// The installer's own program lies under this name in the folder of each installed one, and then removes that.
constexpr QLatin1String UninstallerName("KUInst");

struct InstalledProduct {
    QString name;  // of its program
    QString title;
    QString folder;     // native, like the next
    QString menuEntry;  // the file that says so; empty when there is none
};

// `program`: its file below the product's folder.
QString MenuEntryText(const InstalledProduct& product, const QString& program);
std::optional<InstalledProduct> ReadMenuEntry(const QString& path);  // none: missing, or not one of ours
