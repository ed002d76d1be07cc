#include "setup/OpenedSet.h"

#include "base/Numbers.h"
#include "base/WorkFolders.h"
#include "platform/Paths.h"

COpenedSet& COpenedSet::Get() {
    static COpenedSet set;
    return set;
}

void COpenedSet::CloseSet() {
    m_open = false;
    m_path.clear();
    m_version = 0;
    m_coupling.fill(false);
    CWorkFolders::RemoveSaveFolder();
    CWorkFolders::ClearLoadedFolder();
    CWorkFolders::ClearAppendedShotsFolder();
}

QString COpenedSet::GetSetFileName() const {
    return Paths::FileName(m_path);
}

QString COpenedSet::GetShownName(const QString& nameOrPath) const {
    const QString name = Paths::FileName(nameOrPath);
    return m_open ? DropFirstSixChars(name) : name;
}
