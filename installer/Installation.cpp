#include "installer/Installation.h"

#include <sys/stat.h>

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <cerrno>

#include "installer/Obstacles.h"
#include "installer/Places.h"
#include "installer/Removal.h"
#include "installer/SetupFiles.h"
#include "installer/SetupLog.h"
#include "platform/Paths.h"

namespace {

struct TargetFolders {
    explicit TargetFolders(const SetupScript& script) : target(WithoutLinks(Paths::ToNative(script.target))) {}

    QString target;                   // the folder itself changes places, not a link to it
    QString fresh = target + ".new";  // the new version until the exchange, then the old one
    QString aside = target + ".old";
};

bool IsSameProgram(const InstalledProduct& product, const SetupScript& script) {
    return product.name.compare(script.exeName, Qt::CaseInsensitive) == 0;
}

// One that this user can't remove stays; his own menu entry hides it.
std::vector<InstalledProduct> VersionsElsewhere(const SetupScript& script, const QString& target) {
    std::vector<InstalledProduct> products = FindInstalled();
    std::erase_if(products, [&](const InstalledProduct& product) {
        return !IsSameProgram(product, script) || IsSameFolder(product.folder, target) || !MayRemove(product);
    });
    return products;
}

// The menu's comes first.
QStringList ShortcutPaths(const SetupScript& script) {
    QStringList folders{Places::Menu()};
    if (const std::optional<QString> desktop = Places::Desktop()) folders += *desktop;
    if (script.autostart) folders += Places::Autostart();
    for (QString& path : folders) path += u'/' + script.exeName + ".desktop";
    return folders;
}

// Clears away a version that isn't the target's. What its log doesn't name is the user's, and moves there.
void Retire(const QString& folder, const QString& target) {
    if (!IsRealFolder(folder) || !DeleteLoggedFiles(folder).isEmpty()) return;
    MoveContents(folder, target);
    DeleteEmptyFolders(folder);
}

// The log comes first: whenever the power fails, it tells our files from the user's.
QString CopyVersion(const SetupScript& script, const QString& from, const QString& to, const Progress& step) {
    if (QFileInfo(to).isSymLink()) return CantDo("create", to, qt_error_string(EEXIST));
    SetupLog log{script.title, script.exeName, {}, ShortcutPaths(script)};
    for (const SetupFile& file : script.files) log.files += file.target;
    QString failure = log.Write(to);
    for (const SetupFile& file : script.files) {
        if (!failure.isEmpty()) break;
        failure = CopyInto(from + u'/' + file.name, to + u'/' + file.target);
        step({});
    }
    return failure;
}

// XFCE asks before it starts an icon whose checksum nobody has noted. Where that can't be done it asks, no more.
void NoteChecksum(const QString& path, const QString& text) {
    const QByteArray checksum = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex();
    RunTool(QStringLiteral("/usr/bin/gio"), {QStringLiteral("set"), QStringLiteral("-t"), QStringLiteral("string"),
                                             path, QStringLiteral("metadata::xfce-exe-checksum"), checksum});
}

// All or none.
QString WriteShortcuts(const SetupScript& script, const QString& target) {
    const QString text = MenuEntryText({script.exeName, script.title, target, {}}, ProgramFile(script));
    std::map<QString, std::optional<QStringList>> replaced;
    for (const QString& path : ShortcutPaths(script)) {
        const std::optional<QStringList> before = ReadLines(path);
        if (QFileInfo(path).isSymLink()) DeleteOne(path);  // or the file that it leads to would be overwritten
        if (QString failure = WriteText(path, text); !failure.isEmpty()) {
            for (const auto& [written, lines] : replaced)
                lines ? WriteText(written, lines->join(u'\n')) : DeleteOne(written);
            return failure;
        }
        replaced[path] = before;
        const bool onDesktop = ParentFolder(path) == Places::Desktop();
        chmod(QFile::encodeName(path).constData(), onDesktop ? 0755 : 0644);  // a desktop starts only what may be run
        if (onDesktop) NoteChecksum(path, text);
    }
    return {};
}

// Afterwards `fresh` holds the version that isn't in use, if there is one.
QString PutInPlace(const SetupScript& script, const TargetFolders& folders) {
    if (QString failure = ExchangeFolders(folders.fresh, folders.target, folders.aside); !failure.isEmpty())
        return failure;
    QString failure = WriteShortcuts(script, folders.target);
    if (!failure.isEmpty()) ExchangeFolders(folders.target, folders.fresh, folders.aside);
    return failure;
}

void DeleteOlderShortcuts(const SetupScript& script, const TargetFolders& folders) {
    std::optional<SetupLog> older = SetupLog::Read(folders.fresh);
    if (!older) return;
    for (const QString& path : ShortcutPaths(script)) older->shortcuts.removeAll(path);
    DeleteShortcuts(older->shortcuts, folders.target);
}

}  // namespace

int CountSteps(const SetupScript& script) {
    constexpr int Stages = 3;
    return static_cast<int>(script.files.size()) + Stages;
}

void FinishInterrupted(const SetupScript& script) {
    const TargetFolders folders(script);
    if (!QFileInfo::exists(folders.target)) QDir().rename(folders.aside, folders.target);
    Retire(folders.fresh, folders.target);
    if (QFileInfo::exists(folders.aside + u'/' + AsideMark)) Retire(folders.aside, folders.target);
    DeleteOne(folders.target + u'/' + AsideMark);
}

bool HasPreviousVersion(const SetupScript& script) {
    return std::ranges::any_of(FindInstalled(),
                               [&](const InstalledProduct& product) { return IsSameProgram(product, script); });
}

std::vector<InstalledProduct> FindIncompatible(const SetupScript& script) {
    std::vector<InstalledProduct> products = FindInstalled();
    std::erase_if(products, [&](const InstalledProduct& product) {
        return IsSameProgram(product, script) || !script.uninstall.contains(product.name, Qt::CaseInsensitive);
    });
    return products;
}

std::optional<InstalledProduct> FindOwnCopy(const SetupScript& script, const QString& home) {
    std::optional<InstalledProduct> product = ReadMenuEntry(Places::MenuIn(home) + u'/' + script.exeName + ".desktop");
    if (!product || IsSameFolder(product->folder, TargetFolders(script).target)) return std::nullopt;
    return product;
}

QString TellOwnCopies(const SetupScript& script) {
    QStringList told;
    const QMap<QString, QString> homes = Places::HomesOfAdministrators();
    for (auto home = homes.begin(); home != homes.end(); ++home)
        if (const auto copy = FindOwnCopy(script, *home))
            told += QStringLiteral(
                        "The menu of %1 goes on starting another copy, in\n%2.\n"
                        "To get this version, choose Uninstall there (right click).")
                        .arg(home.key(), copy->folder);
    return told.join(u'\n');
}

QString WhyNotNow(const SetupScript& script, const QString& from) {
    const QString target = TargetFolders(script).target;
    qint64 bytes = 0;
    for (const SetupFile& file : script.files) bytes += QFileInfo(from + u'/' + file.name).size();

    QStringList obstacles{WhyNotWritable(ParentFolder(target)), WhyNotWritable(target)};
    for (const QString& path : ShortcutPaths(script)) obstacles += WhyNotWritable(ParentFolder(path));
    const SetupLog log = SetupLog::Read(target).value_or(SetupLog());
    for (const QString& file : log.files)
        if (!MayDeleteBelow(target, file)) obstacles += WhyNotWritable(ParentFolder(target + u'/' + file));
    obstacles += WhyNoRoom(ParentFolder(target), bytes);
    obstacles += WhyInUse(target, script.title);
    for (const InstalledProduct& older : VersionsElsewhere(script, target)) obstacles += WhyNotRemovable(older);
    obstacles.removeAll(QString());
    return obstacles.value(0);
}

QString Install(const SetupScript& script, const QString& from, const Progress& step) {
    const auto restoreMask = LetOthersRead();
    FinishInterrupted(script);
    const TargetFolders folders(script);
    const std::vector<InstalledProduct> elsewhere = VersionsElsewhere(script, folders.target);

    step(QStringLiteral("Copying new files..."));
    QString failure = CopyVersion(script, from, folders.fresh, step);
    if (failure.isEmpty()) {
        step(QStringLiteral("Creating icons..."));
        failure = PutInPlace(script, folders);
    }
    if (failure.isEmpty()) {
        step(QStringLiteral("Uninstalling previous versions..."));
        DeleteOlderShortcuts(script, folders);
        for (const InstalledProduct& older : elsewhere) Remove(older);
    }
    Retire(folders.fresh, folders.target);
    return failure;
}
