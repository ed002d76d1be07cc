#include <gtest/gtest.h>

#include "base/FileTag.h"
#include "platform/Paths.h"

namespace {
QByteArray Header(const char* tag, uint16_t version) {
    FileWriter file;
    WriteFileTag(file, tag, version);
    return file.Bytes();
}
}  // namespace

TEST(FileTag, ReadsEveryKindOfHead) {
    const QByteArray known = Header("KCLR2", 3);
    EXPECT_EQ(known, QByteArray("XVERKCLR2\0\3\0", 12));
    struct Case {
        const char* name;
        QByteArray bytes;
        bool found;
        const char* tag;
        int version;
        qint64 position;
        bool ok;
        int notices;
    };
    const Case cases[] = {
        {"known", known + "data", true, "KCLR2", 3, 12, true, 0},
        {"newer than known", Header("KCLR2", 6), true, "", -1, 12, true, 1},
        {"highest possible", Header("PURINC", 0xFFFF), true, "", -1, 12, true, 1},
        {"untagged", "XVERSION", true, "", -1, 8, false, 0},
        {"untagged data", "\1\2\3\4\5", false, "", 0, 0, true, 0},
        {"empty", "", false, "", 0, 0, true, 0},
        {"shorter than the mark", "XVE", false, "", 0, 0, true, 0},
        {"cut off behind the mark", known.left(4), true, "", -1, 4, false, 0},
        {"cut off in the version", known.left(11), true, "", -1, 11, false, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        int notices = 0;
        SetNewerVersionNotice([&] { ++notices; });
        FileReader file(c.bytes);
        const FileTag tag = ReadFileTag(file, 5);
        EXPECT_EQ(tag.found, c.found);
        EXPECT_EQ(tag.tag, c.tag);
        EXPECT_EQ(tag.version, c.version);
        EXPECT_EQ(file.Ok(), c.ok);
        EXPECT_EQ(notices, c.notices);
        if (c.ok) {
            EXPECT_EQ(file.Position(), c.position);
        }
    }
    SetNewerVersionNotice({});
}

TEST(FileTag, CountedStringsKeepTheirTextAndTheirLimits) {
    FileWriter file;
    const QString texts[] = {"", QString::fromUtf8("N\xc3\xa4ht \xf0\x9f\x94\xa7"), QString(0xFFFE, u'x')};
    for (const QString& text : texts) WriteCountedString(file, text);
    EXPECT_TRUE(file.Ok());
    FileReader reader(file.Bytes());
    for (const QString& text : texts) EXPECT_EQ(ReadCountedString(reader), text);
    EXPECT_TRUE(reader.Ok());
    EXPECT_EQ(reader.Left(), 0);

    WriteCountedString(file, QString(0xFFFF, u'x'));
    EXPECT_FALSE(file.Ok());

    FileReader early(QByteArray("\4\0a\0\0\0b\0\0\0", 10));
    EXPECT_EQ(ReadCountedString(early), "a");
    EXPECT_EQ(early.Left(), 0);
    FileReader tooLong(QByteArray("\4\0a\0b\0", 6));
    EXPECT_EQ(ReadCountedString(tooLong), "");
    EXPECT_FALSE(tooLong.Ok());
}

TEST(FileTag, ExtensionSlotsLeadOnlyInsideTheFile) {
    struct Case {
        uint32_t flag;
        uint64_t offset;
        qint64 expected;
    };
    for (const Case& c : {Case{0, 0, 4}, {1, 0, 12}, {1, 20, 20}, {7, 24, 24}, {1, 25, 12}, {1, ~uint64_t{0}, 12}}) {
        FileWriter file;
        file.Write<uint32_t>(c.flag);
        file.Write<uint64_t>(c.offset);
        file.WriteBytes(QByteArray(12, 'x'));
        FileReader reader(file.Bytes());
        ReadExtensionSlotA(reader);
        EXPECT_TRUE(reader.Ok());
        EXPECT_EQ(reader.Position(), c.expected) << c.flag << ' ' << c.offset;
    }
    FileReader wide(QByteArray("\1\0\0\0\xff\xff\x0f\0\0\0\0\0\0\0..", 16));
    ReadExtensionSlotC(wide);
    EXPECT_EQ(wide.Position(), 15);
}

TEST(FileTag, NumbersNewFiles) {
    const auto make = [](const QString& path) {
        FileWriter file(path);
        return file.Commit();
    };
    ASSERT_TRUE(Paths::CreateFolder("C:\\out"));
    for (const char* name : {"CS000001.crs", "cs000002.CRS", "CS000004.crs", "LongPrefix0001.x"})
        ASSERT_TRUE(make(Paths::Join("C:\\out", name)));
    EXPECT_EQ(MakeNumberedFileName("C:\\out", "CS", "crs"), "C:\\out\\CS000003.crs");
    EXPECT_EQ(MakeNumberedFileName("C:\\out\\", "CS", "crs", 4), "C:\\out\\CS000005.crs");
    EXPECT_EQ(MakeNumberedFileName("C:\\out", "LongPrefix", "x"), "C:\\out\\LongPrefix0002.x");
    EXPECT_EQ(MakeNumberedFileName("C:\\new", "", "x"), "C:\\new\\00000001.x");
}
