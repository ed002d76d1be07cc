#include "tests/support/TestHome.h"

#include <QDir>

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

void TestHome::Renew() {
    Registry::UseFile({});  // writes what waits for the old file
    qunsetenv("TMPDIR");
    m_folder = std::make_unique<QTemporaryDir>(QDir::tempPath() + QStringLiteral("/kvorltest-XXXXXX"));
    const QDir folder(m_folder->path());
    folder.mkpath(QStringLiteral("C"));
    folder.mkpath(QStringLiteral("tmp"));
    qputenv("KVORL_DRIVE_C", folder.filePath(QStringLiteral("C")).toUtf8());
    qputenv("TMPDIR", folder.filePath(QStringLiteral("tmp")).toUtf8());
    Registry::UseFile(folder.filePath(QStringLiteral("settings.json")));
}
