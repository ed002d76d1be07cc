#include <gtest/gtest.h>

#include <QDir>
#include <QRandomGenerator>
#include <QStorageInfo>

#include "platform/File.h"
#include "platform/Paths.h"
#include "platform/Registry.h"
#include "platform/ZipStore.h"
#include "tests/support/FullDisk.h"
#include "tests/support/TestHome.h"

namespace {

constexpr int Room = 4096;
constexpr int LargestSize = 20'000;

QByteArray Noise(int size) {
    static const QByteArray noise = [] {
        QRandomGenerator random(1);
        QByteArray bytes;
        while (bytes.size() < LargestSize) bytes += static_cast<char>(random.generate());
        return bytes;
    }();
    return noise.left(size);
}

QByteArray Content(const QString& nativePath) {
    QFile file(nativePath);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void Put(const QString& nativePath, const QByteArray& content) {
    QFile::remove(nativePath);
    QFile file(nativePath);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
}

// The stick lies in memory: another file system than drive C:, and one on which thousands of syncs take no time.
class FullDiskTest : public testing::Test {
 protected:
    // `write` gets the new content. Success means that it is there, failure that the old file is, and says why.
    void ForAllSizes(const std::function<WriteResult(const QByteArray&)>& write,
                     const std::function<QByteArray()>& readBack) {
        int failures = 0;
        for (int size = 1; size <= LargestSize; ++size) {
            const QByteArray before = Content(m_target);
            const WriteResult result = write(Noise(size));
            ASSERT_TRUE(result ? readBack() == Noise(size) : Content(m_target) == before) << size;
            ASSERT_EQ(result.Reason(), result ? QString() : qt_error_string(EFBIG)) << size;
            failures += !result;
        }
        EXPECT_GE(failures, LargestSize - Room);
        EXPECT_LT(failures, LargestSize - Room / 2);
        EXPECT_EQ(QDir(m_stick.path()).entryList(QDir::Files | QDir::Hidden), QStringList("target"));
    }

    QTemporaryDir m_stick{QStringLiteral("/dev/shm/kvorltest-XXXXXX")};
    const QString m_target = m_stick.filePath("target");
};

TEST_F(FullDiskTest, WriterLeavesTheWholeFileOrTheOldOne) {
    const auto write = [&](const QByteArray& content) {
        const FullDisk full(Room);
        FileWriter file(m_target);
        file.WriteBytes(content);
        if (content.size() % 2 == 0) {  // as files do that fill in a count afterwards
            file.Seek(0);
            file.WriteBytes(content.left(1));
        }
        return file.Commit();
    };
    ForAllSizes(write, [&] { return Content(m_target); });
}

TEST_F(FullDiskTest, SourceOfAMoveGoesOnlyWhenItsCopyIsThere) {
    const QString source = TestHome::DriveC() + "/source";
    if (QStorageInfo(m_stick.path()) == QStorageInfo(TestHome::DriveC())) GTEST_SKIP() << "only one file system";
    const auto write = [&](const QByteArray& content) {
        Put(source, content);
        const FullDisk full(Room);
        WriteResult result = Paths::MoveFile(source, m_target);
        EXPECT_TRUE(result ? !QFile::exists(source) : Content(source) == content);
        return result;
    };
    ForAllSizes(write, [&] { return Content(m_target); });
}

TEST_F(FullDiskTest, ArchiveIsWholeOrTheOldOne) {
    const QString in = m_stick.filePath("in"), out = m_stick.filePath("out");
    ASSERT_TRUE(Paths::CreateFolder(in) && Paths::CreateFolder(out));
    const auto write = [&](const QByteArray& content) {
        Put(in + "/.data", content);
        const FullDisk full(Room);
        return ZipStore::PackFolder(Paths::FromNative(in), m_target, "word");
    };
    ForAllSizes(write, [&] {
        return ZipStore::ExtractAll(m_target, Paths::FromNative(out), "word") ? Content(out + "/.data") : QByteArray();
    });
}

TEST_F(FullDiskTest, SettingsSurviveTheNextStart) {
    Registry::UseFile(m_target);
    QString kept;
    for (int size = 1; size <= LargestSize; ++size) {
        const FullDisk full(Room);
        const QString text(size, u'x');
        Registry::Create("Key").WriteText("Value", text);
        if (Registry::Flush()) kept = text;
        Registry::UseFile(m_target);
        ASSERT_TRUE(Registry::Create("Key").Text("Value") == kept) << size;
    }
    EXPECT_GT(kept.size(), Room / 2);
    EXPECT_LT(kept.size(), Room);
    Registry::UseFile({});
}

}  // namespace
