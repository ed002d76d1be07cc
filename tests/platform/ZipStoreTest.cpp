#include <gtest/gtest.h>

#include <QProcess>
#include <QRandomGenerator>

#include "platform/Paths.h"
#include "platform/ZipStore.h"
#include "tests/support/TestHome.h"

namespace {
const QString password = "kV0rl pass!";

QByteArray Noise(qsizetype size) {
    QByteArray bytes(size, Qt::Uninitialized);
    QRandomGenerator random(7);
    for (char& c : bytes) c = static_cast<char>(random.bounded(16));
    return bytes;
}

bool Put(const QString& path, const QByteArray& content) {
    FileWriter file(path);
    file.WriteBytes(content);
    return file.Commit();
}

QByteArray Get(const QString& path) {
    FileReader file(path);
    return file.ReadBytes(file.Size());
}

int RunTool(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.setWorkingDirectory(TestHome::DriveC());
    process.start(program, arguments);
    return process.waitForFinished() && process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1;
}

QByteArray ReadEntry(const QByteArray& file, qint64 offset, qint64 length, bool& ok) {
    FileReader reader(file);
    reader.Seek(offset);
    QByteArray data;
    ok = ZipStore::ReadEntry(reader, length, "ASCANS", [&](const char* piece, qint64 count) {
        data.append(piece, count);
        return true;
    });
    if (ok) {
        EXPECT_EQ(reader.Position(), offset + length);
    }
    EXPECT_EQ(ok, reader.Ok());
    return data;
}
}  // namespace

class ZipFolder : public testing::Test {
 protected:
    void SetUp() override {
        for (const char* folder : {"C:\\in\\sub", "C:\\out"}) ASSERT_TRUE(Paths::CreateFolder(folder));
        for (const auto& [name, content] : files) ASSERT_TRUE(Put(Paths::Join("C:\\in", name), content));
    }
    void ExpectFiles(const QString& folder) {
        EXPECT_EQ(Paths::FindFiles(folder, "*").size(), static_cast<qsizetype>(files.size()));
        for (const auto& [name, content] : files)
            EXPECT_EQ(Get(Paths::Join(folder, name)), content) << name.toStdString();
    }
    const std::map<QString, QByteArray> files = {
        {"empty.tcp", ""}, {"big.dat", Noise(3'000'000)}, {QString::fromUtf8("Na\xc3\xa4t \"1\".x"), "text"}};
};

TEST_F(ZipFolder, OtherProgramsReadWhatWePack) {
    ASSERT_TRUE(ZipStore::PackFolder("C:\\in", "C:\\set.bsr", password));
    // Which error it is varies: one time in 256 a wrong password passes the first check, and only the sum fails.
    EXPECT_GT(RunTool("unzip", {"-P", "wrong", "-t", "set.bsr"}), 0);
    EXPECT_EQ(RunTool("unzip", {"-o", "-P", password, "-d", "out", "set.bsr"}), 0);
    ExpectFiles("C:\\out");
}

TEST_F(ZipFolder, WeReadWhatOtherProgramsPack) {
    ASSERT_EQ(RunTool("zip", {"-r", "-P", password, "set.zip", "in"}), 0);
    EXPECT_FALSE(ZipStore::ExtractAll("C:\\set.zip", "C:\\out", "wrong"));
    EXPECT_FALSE(ZipStore::ExtractAll("C:\\set.zip", "C:\\out", password, {.bytes = 2'000'000}));
    EXPECT_FALSE(ZipStore::ExtractAll("C:\\set.zip", "C:\\out", password, {.entries = 3}));  // zip adds the folder
    EXPECT_TRUE(ZipStore::ExtractAll("C:\\set.zip", "C:\\out", password));
    ExpectFiles("C:\\out");
}

TEST_F(ZipFolder, FailureLeavesTheOldArchive) {
    ASSERT_TRUE(Put("C:\\set.bsr", "old"));
    EXPECT_FALSE(ZipStore::PackFolder("C:\\in\\sub", "C:\\set.bsr", password));
    EXPECT_FALSE(ZipStore::PackFolder("C:\\missing", "C:\\set.bsr", password));
    EXPECT_FALSE(ZipStore::PackFolder("C:\\in", "C:\\missing\\set.bsr", password));
    EXPECT_EQ(Get("C:\\set.bsr"), "old");
}

TEST_F(ZipFolder, EntriesNeverLeaveTheFolder) {
    ASSERT_TRUE(Put("C:\\evil.x", "evil"));
    ASSERT_EQ(RunTool("zip", {"-j", "evil.zip", "evil.x"}), 0);
    // Same length, so that only the names change: the entry now climbs out of its folder.
    QByteArray archive = Get("C:\\evil.zip");
    ASSERT_EQ(archive.count("evil.x"), 2);
    archive.replace("evil.x", "../e.x");
    ASSERT_TRUE(Put("C:\\evil.zip", archive));
    ASSERT_TRUE(ZipStore::ExtractAll("C:\\evil.zip", "C:\\out", {}));
    EXPECT_EQ(Paths::FindFiles("C:\\out", "*"), QStringList("e.x"));
    EXPECT_FALSE(Paths::FileExists("C:\\e.x"));
}

TEST(ZipStore, StreamLiesInsideAnotherFile) {
    constexpr qint64 Start = 8;  // of the archive, behind "head" and its length
    const QByteArray data = Noise(1'000'000);
    FileWriter writer;
    writer.WriteBytes("head");
    qint64 given = 0;
    ASSERT_TRUE(ZipStore::WriteStream(writer, "ASCANS", [&] {
        const QByteArray piece = data.mid(given, 70'001);
        given += piece.size();
        return piece;
    }));
    const qint64 length = writer.Position() - Start;
    writer.WriteBytes("tail");
    const QByteArray file = writer.Bytes();
    ASSERT_TRUE(file.startsWith("head") && file.endsWith("tail"));
    EXPECT_LT(length, data.size() * 6 / 10);

    bool ok = false;
    EXPECT_EQ(ReadEntry(file, Start, length, ok), data);
    EXPECT_TRUE(ok);

    ASSERT_TRUE(Put("C:\\part.zip", file.mid(Start, length)));
    EXPECT_EQ(RunTool("unzip", {"part.zip"}), 0);
    EXPECT_EQ(Get("C:\\ASCANS"), data);

    // One damaged byte at a time, and cut-off archives: a clean refusal or the true data.
    for (qint64 at = Start; at < Start + length; at += at < 100 || at > length - 200 ? 1 : length / 50) {
        QByteArray damaged = file;
        damaged[at] = static_cast<char>(damaged[at] ^ 0x55);
        const QByteArray read = ReadEntry(damaged, Start, length, ok);
        EXPECT_TRUE(!ok || read == data) << at;
    }
    for (const qint64 shorter : {qint64{0}, qint64{10}, length / 2, length - 1}) {
        ReadEntry(file, Start, shorter, ok);
        EXPECT_FALSE(ok) << shorter;
    }
    ReadEntry(file, Start, length + 100, ok);
    EXPECT_FALSE(ok);
}

TEST(ZipStore, StreamsFollowOneAnother) {
    FileWriter writer;
    for (QByteArray data : {QByteArray(5000, 'a'), QByteArray(), QByteArray("b")})
        ASSERT_TRUE(ZipStore::WriteStream(writer, "ASCANS", [&] { return std::exchange(data, {}); }));

    FileReader reader(writer.Bytes());
    QByteArray read;
    const auto take = [&](const char* data, qint64 count) { return read.append(data, count), true; };
    EXPECT_TRUE(ZipStore::ReadStream(reader, "ASCANS", take, 5000));
    EXPECT_EQ(read, QByteArray(5000, 'a'));
    EXPECT_TRUE(ZipStore::ReadStream(reader, "ASCANS", take));
    EXPECT_EQ(read.size(), 5000);
    const qint64 last = reader.Position();
    EXPECT_FALSE(ZipStore::ReadStream(reader, "ASCANS", take, 1'000'000)) << "so few bytes can't hold a million";
    EXPECT_EQ(read.size(), 5000);

    FileReader again(writer.Bytes());
    EXPECT_TRUE(again.Seek(last) && ZipStore::ReadStream(again, "ASCANS", take, 1));
    EXPECT_EQ(read.size(), 5001);
}
