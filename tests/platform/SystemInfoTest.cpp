#include <gtest/gtest.h>

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

#include "platform/SystemInfo.h"
#include "tests/support/FullDisk.h"

namespace {

bool IsFirst() {
    return SingleInstance("VORLISONLYONE", {KnownFolder::Temp, KnownFolder::Settings}).IsFirst();
}

}  // namespace

TEST(SystemInfo, SecondStartIsNotTheFirst) {
    const QTemporaryDir otherTemp;
    const QByteArray temp = qgetenv("TMPDIR");
    const auto restore = qScopeGuard([&] { temp.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", temp); });
    for (const bool diskIsFull : {false, true}) {
        std::optional<FullDisk> full;
        if (diskIsFull) full.emplace(0);
        const SingleInstance first("VORLISONLYONE", {KnownFolder::Temp, KnownFolder::Settings});
        EXPECT_TRUE(first.IsFirst());
        EXPECT_FALSE(IsFirst());
        qputenv("TMPDIR", QFile::encodeName(otherTemp.path()));
        EXPECT_FALSE(IsFirst()) << "it would write the same settings";
        temp.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", temp);
    }
    EXPECT_TRUE(IsFirst());
}

// The program tells that nothing can be saved, and shows stored files all the same.
TEST(SystemInfo, TheFirstStartNeedsNoFolderForSettings) {
    const QString settings = Paths::ToNative(Paths::Known(KnownFolder::Settings));
    const QString aside = settings + ".aside";
    QDir().mkpath(settings);
    ASSERT_TRUE(QFile::rename(settings, aside));
    const auto restore = qScopeGuard([&] { QFile::remove(settings), QFile::rename(aside, settings); });
    QFile file(settings);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));  // also root can't make a folder here
    EXPECT_TRUE(IsFirst());
}

TEST(SystemInfo, AnswersPlausibly) {
    EXPECT_EQ(SystemInfo::CpuLoadPercent(), 0);
    const int64_t start = SystemInfo::CounterMicroseconds();
    int load = 0;  // one busy core shows within seconds on any machine of fewer than 100 cores
    while (load == 0 && SystemInfo::CounterMicroseconds() - start < 10'000'000) {
        const int64_t pause = SystemInfo::CounterMicroseconds() + 200'000;
        while (SystemInfo::CounterMicroseconds() < pause) {
        }
        load = SystemInfo::CpuLoadPercent();
    }
    EXPECT_GT(load, 0);
    EXPECT_LE(load, 100);
    EXPECT_GT(SystemInfo::FreeMemoryBytes(), 1U << 20);
}
