#include <gtest/gtest.h>

#include "base/AppState.h"
#include "base/BrandRecord.h"
#include "base/FileTag.h"
#include "base/TriggerSettings.h"
#include "base/WorkFolders.h"
#include "platform/Paths.h"
#include "platform/Registry.h"

TEST(AppState, MeasureUnitIsFoundByEveryReader) {
    EXPECT_EQ(LoadMeasureUnit(), UnitMillimetre);
    SaveMeasureUnit(UnitInch);
    AppState::Get().measureUnit = UnitMillimetre;
    EXPECT_EQ(LoadMeasureUnit(), UnitInch);
    EXPECT_EQ(AppState::Get().measureUnit, UnitInch);
    for (const char* key : {"Software\\KORVELVORL", "Software\\KORVEL", "Software\\ZUDIRUZORARIVA\\Default"})
        EXPECT_EQ(Registry::Create(key).Dword("MeasUnit"), 1U) << key;

    Registry::Create(AppRegistryKey).WriteDword("MeasUnit", 2);
    EXPECT_EQ(LoadMeasureUnit(), UnitMillimetre);
}

TEST(TriggerSettings, WrongValuesBecomeUsableOnes) {
    LoadExternalTriggerActive();
    EXPECT_FALSE(IsExternalTriggerActive());
    EXPECT_EQ(GetTriggerLogicSetting(), 1);
    EXPECT_EQ(GetTriggerMinDurationSetting(), 200);

    RegistryKey key = Registry::Create("Software\\KORVEL");
    key.WriteDword("ExternalTriggerActive", 1);
    EXPECT_FALSE(IsExternalTriggerActive());
    LoadExternalTriggerActive();
    EXPECT_TRUE(IsExternalTriggerActive());
    key.WriteText("TriggerLogic", "0");
    EXPECT_EQ(GetTriggerLogicSetting(), 0);
    const std::pair<const char*, int> durations[] = {
        {"350", 350}, {"350.0", 350}, {"2", 5}, {"99999", 1000}, {"", 200}};
    for (const auto& [text, value] : durations) {
        key.WriteText("TriggerMinDuration", text);
        EXPECT_EQ(GetTriggerMinDurationSetting(), value) << text;
    }
}

namespace {
QByteArray MakeBrandRecord(const char* tag, uint16_t version, int32_t model) {
    FileWriter file;
    WriteFileTag(file, tag, version);
    file.Write<int32_t>(model);
    for (const char* text : {"One", "", "Three"}) WriteCountedString(file, text);
    uint32_t sum = 0;
    for (const char c : file.Bytes()) sum += static_cast<uint8_t>(c);
    file.Write<uint32_t>(sum ^ 0x4B564C52);
    if (version >= 2) {
        file.Write<int32_t>(1);
        file.Write<uint32_t>(0xC0FFEE);
    }
    return file.Bytes();
}

bool Read(BrandRecord& record, const QByteArray& bytes) {
    const QString folder = Paths::Known(KnownFolder::System);
    Paths::CreateFolder(folder);
    FileWriter file(Paths::Join(folder, "KVIN60.dat"));
    file.WriteBytes(bytes);
    return file.Commit() && ReadBrandRecord(record);
}
}  // namespace

TEST(BrandRecord, TellsTheInstrumentAndRefusesEverythingElse) {
    BrandRecord record;
    EXPECT_FALSE(ReadBrandRecord(record));
    for (const auto& [model, isInstrument] : {std::pair{10, true}, {115, true}, {11, false}}) {
        ASSERT_TRUE(Read(record, MakeBrandRecord("BRND60", 1, model)));
        EXPECT_EQ(record.IsInstrument(), isInstrument);
        EXPECT_EQ(record.texts[2], "Three");
    }
    const QByteArray good = MakeBrandRecord("BRND60", 2, 115);
    ASSERT_TRUE(Read(record, good));
    EXPECT_EQ(record.value, 0xC0FFEEU);

    record = {};
    EXPECT_FALSE(Read(record, MakeBrandRecord("BRND61", 1, 10)));
    EXPECT_FALSE(Read(record, good.mid(1)));
    for (qsizetype i = 0; i < good.size() - 8; ++i) {
        QByteArray damaged = good;
        damaged[i] = static_cast<char>(damaged[i] + 1);
        EXPECT_FALSE(Read(record, damaged)) << i;
        EXPECT_FALSE(Read(record, good.left(i))) << i;
    }
    EXPECT_FALSE(record.IsInstrument());
}

TEST(WorkFolders, StartEmptyAndEndGone) {
    const auto put = [](const QString& folder) {
        FileWriter file(folder + "x");
        return file.Commit();
    };
    ASSERT_TRUE(put(CWorkFolders::GetSaveFolder()));
    ASSERT_TRUE(CWorkFolders::CreateAll());
    const QString folders[] = {CWorkFolders::GetSaveFolder(), CWorkFolders::GetLoadedFolder(),
                               CWorkFolders::GetAppendedShotsFolder()};
    for (const QString& folder : folders) {
        EXPECT_TRUE(Paths::FindFiles(folder, "*").isEmpty());
        EXPECT_TRUE(put(folder)) << folder.toStdString();
    }
    EXPECT_TRUE(CWorkFolders::ClearLoadedFolder());
    EXPECT_TRUE(Paths::FindFiles(folders[1], "*").isEmpty());
    EXPECT_TRUE(Paths::FileExists(folders[2] + "x"));
    EXPECT_TRUE(CWorkFolders::RemoveSaveFolder());
    EXPECT_FALSE(Paths::FolderExists(folders[0]));
    CWorkFolders::RemoveAll();
    EXPECT_FALSE(Paths::FolderExists(folders[2]));
}
