#include "tests/support/TestHome.h"

#include <QDir>

#include "base/AppState.h"
#include "base/InstrumentInfo.h"
#include "platform/Registry.h"

TestHome::TestHome() {
    Renew();
}

TestHome::~TestHome() {
    Registry::UseFile({});
}

QString TestHome::DriveC() {
    return qEnvironmentVariable("KVORL_DRIVE_C");
}

QString TestHome::KeptFolder() {
    static const QString folder = QDir::tempPath();  // first asked for before the first test
    return folder;
}

void TestHome::Renew() {
    static const AppState freshState = AppState::Get();
    AppState::Get() = freshState;
    InstrumentInfo::Get() = {};
    SetQueuedMode(false);

    Registry::UseFile({});  // writes what waits for the old file
    m_folder = std::make_unique<QTemporaryDir>(KeptFolder() + QStringLiteral("/kvorltest-XXXXXX"));
    const QDir folder(m_folder->path());
    folder.mkpath(QStringLiteral("C"));
    folder.mkpath(QStringLiteral("tmp"));
    qputenv("KVORL_DRIVE_C", folder.filePath(QStringLiteral("C")).toUtf8());
    qputenv("TMPDIR", folder.filePath(QStringLiteral("tmp")).toUtf8());
    Registry::UseFile(folder.filePath(QStringLiteral("settings.json")));
}
