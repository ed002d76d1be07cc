#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QDir>

#include "platform/File.h"
#include "platform/Paths.h"

TEST(File, SecondWriterReplacesTheFileOnlyWhenItSucceeds) {
    const QString path = "C:\\data.bin";
    {
        FileWriter file(path);
        file.Write<uint16_t>(0);
        file.Write<double>(2.5);
        const qint64 end = file.Position();
        file.Seek(0);
        file.Write<uint16_t>(0xABCD);
        file.Seek(end);
        file.WriteBytes("tail");
        EXPECT_FALSE(Paths::FileExists(path));
        ASSERT_TRUE(file.Commit());
    }
    {
        FileWriter file(path);
        file.WriteBytes("broken");
        file.Fail();
        EXPECT_FALSE(file.Commit());
    }
    { FileWriter(path).WriteBytes("forgotten"); }

    FileReader file(path);
    EXPECT_EQ(file.Size(), 14);
    EXPECT_EQ(file.Read<uint16_t>(), 0xABCD);
    EXPECT_EQ(file.Read<double>(), 2.5);
    EXPECT_EQ(file.ReadBytes(4), "tail");
    EXPECT_TRUE(file.Ok());
    EXPECT_EQ(Paths::FindFiles("C:\\", "*"), QStringList("data.bin"));
}

TEST(File, WhatIsNoFileAndAMissingFolderAreErrors) {
    FileWriter missing("C:\\nowhere\\data.bin");
    missing.Write<uint32_t>(1);
    EXPECT_FALSE(missing.Ok());
    EXPECT_FALSE(missing.Commit());
    EXPECT_FALSE(FileReader("C:\\nowhere\\data.bin").Ok());
    EXPECT_FALSE(FileReader("C:\\").Ok());
    EXPECT_FALSE(FileReader("Z:\\dev\\zero").Ok());

    const QString pipe = QDir::tempPath() + "/pipe";  // opening it would wait for somebody who writes
    ASSERT_EQ(mkfifo(qPrintable(pipe), 0600), 0);
    ASSERT_TRUE(QFile::link(pipe, Paths::ToNative("C:\\link.crs")));
    EXPECT_FALSE(FileReader("C:\\link.crs").Ok());
}

TEST(File, ErrorsStickAndNothingIsSizedByAWrongCount) {
    struct Case {
        const char* name;
        void (*use)(FileReader&);
    };
    const Case cases[] = {
        {"short value", [](FileReader& f) { f.Read<uint64_t>(); }},
        {"huge block", [](FileReader& f) { EXPECT_TRUE(f.ReadBytes(qint64{1} << 60).isEmpty()); }},
        {"negative block", [](FileReader& f) { EXPECT_TRUE(f.ReadBytes(-1).isEmpty()); }},
        {"count times size beyond 64 bits", [](FileReader& f) { EXPECT_FALSE(f.Has(qint64{1} << 62, 8)); }},
        {"seek behind the end", [](FileReader& f) { EXPECT_FALSE(f.Seek(5)); }},
        {"seek before the start", [](FileReader& f) { EXPECT_FALSE(f.Seek(-1)); }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        FileReader file(QByteArray("\1\2\3\4", 4));
        c.use(file);
        EXPECT_FALSE(file.Ok());
        std::array<uint8_t, 2> rest{9, 9};
        EXPECT_FALSE(file.ReadArray(std::span(rest)));
        EXPECT_EQ(rest, (std::array<uint8_t, 2>{0, 0}));
    }
}
