#include "base/WorkFolders.h"

#include "platform/Paths.h"

namespace {
QString Folder(const char* name) {
    return Paths::Join(Paths::Known(KnownFolder::Work), QString::fromLatin1(name)) + u'\\';
}

bool Empty(const QString& folder) {
    return Paths::DeleteFolderContents(folder, false) && Paths::CreateFolder(folder);
}
}  // namespace

QString CWorkFolders::GetSaveFolder() {
    const QString folder = Folder("save");
    Paths::CreateFolder(folder);
    return folder;
}
bool CWorkFolders::RemoveSaveFolder() {
    return Paths::DeleteFolderContents(Folder("save"), true);
}

QString CWorkFolders::GetLoadedFolder() {
    return Folder("loaded");
}
bool CWorkFolders::ClearLoadedFolder() {
    return Empty(GetLoadedFolder());
}

QString CWorkFolders::GetAppendedShotsFolder() {
    return Folder("AppendedShots");
}
bool CWorkFolders::ClearAppendedShotsFolder() {
    return Empty(GetAppendedShotsFolder());
}

bool CWorkFolders::CreateAll() {
    return Empty(Paths::Known(KnownFolder::Work)) && Paths::CreateFolder(GetSaveFolder()) &&
           Paths::CreateFolder(GetLoadedFolder()) && Paths::CreateFolder(GetAppendedShotsFolder());
}

void CWorkFolders::RemoveAll() {
    Paths::DeleteFolderContents(Paths::Known(KnownFolder::Work), true);
}
