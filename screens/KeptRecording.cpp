#include "screens/KeptRecording.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTimer>

#include "base/AppState.h"
#include "base/FileTag.h"
#include "base/LDBReader.h"
#include "platform/File.h"
#include "platform/Paths.h"
#include "platform/WaitCursor.h"
#include "ui/FSTree.h"
#include "ui/MessageBox.h"

namespace {

// What the next start has to tell.
struct Notes {
    QStringList kept;             // paths of results
    std::optional<QString> lost;  // one could not be kept: why, as far as the system said
};

const QString KeptName = QStringLiteral("kept"), LostName = QStringLiteral("lost");

// The settings can't be written on a full disk. This file has its room from the first start on.
constexpr qsizetype NotesSize = 4096;

QString GetNotesFile() {
    return Paths::Join(Paths::Known(KnownFolder::Settings), QStringLiteral("kept recordings.json"));
}

Notes ReadNotes() {
    FileReader file(GetNotesFile());
    const QJsonObject all = QJsonDocument::fromJson(file.ReadBytes(file.Size())).object();
    Notes notes;
    for (const QJsonValue& path : all[KeptName].toArray()) notes.kept += path.toString();
    if (all.contains(LostName)) notes.lost = all[LostName].toString();
    return notes;
}

void WriteNotes(const Notes& notes) {
    QJsonObject all;
    if (!notes.kept.isEmpty()) all[KeptName] = QJsonArray::fromStringList(notes.kept);
    if (notes.lost) all[LostName] = *notes.lost;
    Paths::CreateFolder(Paths::Known(KnownFolder::Settings));
    std::ignore = OverwriteFile(GetNotesFile(), QJsonDocument(all).toJson().leftJustified(NotesSize, ' '));
}

QString GetResultsFolder() {
    return Paths::Join(AppState::Get().dataRoot, ResultsFolder);
}

QString NameResult(const QString& folder) {
    Paths::CreateFolder(folder);
    return MakeNumberedFileName(folder, QStringLiteral("CRS"), QStringLiteral("crs"));
}

// Where a recording waits for room among the results, the best place first. A stick may visit other computers, which
// are to leave it alone.
QStringList ListWaitingRooms() {
    QStringList folders;
    if (const QString lasting = Paths::Known(KnownFolder::LastingTemp); !lasting.isEmpty()) folders += lasting;
    for (const DrivePlace& drive : FindUserDrives())
        folders += Paths::Join(drive.path, QStringLiteral("kvorlqorn-kept-") + QSysInfo::machineHostName());
    return folders;
}

// A disk that takes no recording may take no notes of it either.
QStringList FindWaiting() {
    QStringList paths;
    for (const QString& folder : ListWaitingRooms()) {
        for (const QString& name : Paths::FindFiles(folder, QStringLiteral("crs"))) paths += Paths::Join(folder, name);
        Paths::DeleteEmptyFolder(folder);
    }
    return paths;
}

// Its folder may be there without it: where it was mounted.
bool IsOnUnpluggedDrive(const QString& path) {
    const QString folder = Paths::FolderOf(path);
    const auto holdsIt = [&](const DrivePlace& drive) { return path.startsWith(drive.path + u'\\'); };
    return folder != GetResultsFolder() && folder != Paths::Known(KnownFolder::LastingTemp) &&
           std::ranges::none_of(FindUserDrives(), holdsIt);
}

enum class Whereabouts { Home, Elsewhere, Gone };

Whereabouts BringHome(QString& path) {
    if (!Paths::FileExists(path)) return IsOnUnpluggedDrive(path) ? Whereabouts::Elsewhere : Whereabouts::Gone;
    const QString folder = Paths::FolderOf(path);
    if (folder == GetResultsFolder()) return Whereabouts::Home;
    const WaitCursor wait;
    const QString home = NameResult(GetResultsFolder());
    if (!Paths::MoveFile(path, home)) return Whereabouts::Elsewhere;
    Paths::DeleteEmptyFolder(folder);
    path = home;
    return Whereabouts::Home;
}

QString DescribeLost(const QString& reason) {
    return (LangText(Text::RecordingLost) + QStringLiteral("\n\n") + reason).trimmed();
}

QString DescribeKept(const QString& path, Whereabouts now) {
    if (now == Whereabouts::Gone) return DescribeLost(Paths::ToNative(path));
    if (now == Whereabouts::Elsewhere) return LangText(Text::RecordingKeptElsewhere).arg(Paths::ToNative(path));
    const QString place = Paths::FileName(Paths::FolderOf(path)) + u'\\' + Paths::FileName(path);
    return LangText(Text::RecordingKept).arg(place);
}

}  // namespace

void KeepRecording(const std::function<WriteResult(const QString& path)>& write) {
    Notes notes = ReadNotes();
    notes.lost = QString();  // until it is kept: the power may go meanwhile
    const auto keepIn = [&](const QString& folder) {
        WriteNotes(notes);
        const QString path = NameResult(folder);
        const WriteResult result = write(path);
        if (result) notes.kept += path;
        if (notes.lost->isEmpty()) notes.lost = result.Reason();
        return bool(result);
    };
    if (keepIn(GetResultsFolder()) || std::ranges::any_of(ListWaitingRooms(), keepIn)) notes.lost.reset();
    WriteNotes(notes);
}

void TellKeptRecording(CWnd* screen) {
    if (!Paths::FileExists(GetNotesFile())) WriteNotes({});
    Notes notes = ReadNotes(), later;
    for (const QString& path : FindWaiting())
        if (!notes.kept.contains(path)) notes.kept += path;
    QStringList texts;
    for (QString& path : notes.kept) {
        const Whereabouts now = BringHome(path);
        texts += DescribeKept(path, now);
        if (now == Whereabouts::Elsewhere) later.kept += path;
    }
    if (notes.lost) texts += DescribeLost(*notes.lost);
    if (texts.isEmpty()) return;
    WriteNotes(notes);  // with the new places

    ShowMessage(screen, texts.join(QStringLiteral("\n\n")), notes.lost ? BoxIcon::Warning : BoxIcon::Information);
    // The end of the program closes the message, too. Then this timer never fires.
    constexpr int NextTurnMs = 1;
    QTimer::singleShot(NextTurnMs, QCoreApplication::instance(), [later] { WriteNotes(later); });
}
