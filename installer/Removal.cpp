#include "installer/Removal.h"

#include <QDir>
#include <QFileInfo>

#include "installer/Firewall.h"
#include "installer/Obstacles.h"
#include "installer/Places.h"
#include "installer/SetupFiles.h"
#include "installer/SetupLog.h"
#include "platform/Paths.h"

std::vector<InstalledProduct> FindInstalled() {
    std::vector<InstalledProduct> products;
    for (const QString& menu : Places::VisibleMenus()) {
        for (const QFileInfo& entry : QDir(menu).entryInfoList({QStringLiteral("*.desktop")}, QDir::Files)) {
            if (const auto product = ReadMenuEntry(entry.filePath())) products.push_back(*product);
        }
    }
    return products;
}

std::optional<InstalledProduct> ProductIn(const QString& folder) {
    const std::optional<SetupLog> log = SetupLog::Read(folder);
    if (!log) return std::nullopt;
    return InstalledProduct{log->exeName, log->title, folder, log->shortcuts.value(0)};
}

bool MayRemove(const InstalledProduct& product) {
    const auto isFree = [](const QString& file) {
        return !QFileInfo::exists(file) || WhyNotWritable(ParentFolder(file)).isEmpty();
    };
    return isFree(SetupLog::PathIn(product.folder)) && isFree(product.menuEntry);
}

QString WhyNotRemovable(const InstalledProduct& product) {
    if (MayRemove(product)) return WhyInUse(product.folder, product.title);
    if (Places::AreForEverybody()) return WhyNotWritable(product.folder) + WhyNotWritable(Places::Menu());
    return QStringLiteral("Only an administrator can remove it:\nsudo \"%1/%2\"").arg(product.folder, UninstallerName);
}

QString Remove(const InstalledProduct& product) {
    if (QString obstacle = WhyNotRemovable(product); !obstacle.isEmpty()) return obstacle;
    // Without a log, the folder isn't known to be a product's: only the entry goes.
    const std::optional<SetupLog> log = SetupLog::Read(product.folder);
    if (QString failure = DeleteLoggedFiles(product.folder); !failure.isEmpty()) return failure;
    QString failure = DeleteShortcuts(log.value_or(SetupLog()).shortcuts << product.menuEntry, product.folder);
    if (log) DeleteEmptyFolders(product.folder);
    if (!Places::AreForEverybody()) QDir().rmdir(Paths::ToNative(Places::ProgramFiles()));  // only an empty one goes
    if (FindInstalled().empty()) CloseFirewall();
    return failure;
}

QString DeleteLoggedFiles(const QString& folder) {
    const std::optional<SetupLog> log = SetupLog::Read(folder);
    if (!log) return {};
    for (const QString& file : log->files) {
        if (QString failure = DeleteOne(folder + u'/' + file); !failure.isEmpty()) return failure;
    }
    return DeleteOne(SetupLog::PathIn(folder));
}

QString DeleteShortcuts(const QStringList& paths, const QString& folder) {
    for (const QString& path : paths) {
        const std::optional<InstalledProduct> product = ReadMenuEntry(path);
        if (!product || !IsSameFolder(product->folder, folder)) continue;
        if (QString failure = DeleteOne(path); !failure.isEmpty()) return failure;
    }
    return {};
}
