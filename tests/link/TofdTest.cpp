#include <gtest/gtest.h>

#include <cmath>

#include "link/Tofd.h"
#include "platform/File.h"

namespace {

template <class... Fields>
QByteArray Pack(Fields... fields) {
    return (QByteArray(reinterpret_cast<const char*>(&fields), sizeof(fields)) + ...);
}

// The numbers in them differ from the stored ones.
const QStringList Texts = {"Probe Delay=7.5 us",
                           "Delay=2 us",
                           "Gain=41.5 dB",
                           "Velocity=5920 m/s",
                           "Width=100 ns",
                           "Range=45 mm",
                           "",
                           "",
                           "Filter=OFF",
                           "mm",
                           "Start=1",
                           "Aperture=16",
                           "Angle=60",
                           "Start=17",
                           "Aperture=8",
                           "Angle=61",
                           "Reject=0%"};

QByteArray PackTexts(int count) {
    QByteArray bytes;
    for (const QString& text : Texts.first(count)) {
        bytes += Pack(uint16_t(text.size() + 1)) +
                 QByteArray(reinterpret_cast<const char*>(text.utf16()), 2 * text.size() + 2);
    }
    return bytes;
}

const QByteArray Beam(335, '\x5A');
const QByteArray TimeBase = Pack(2.25F, 45.25F, 7.25F, 5920.25F);

QByteArray ResultBlock(uint16_t samples = 400, float base = 80) {
    return Pack(samples, base) + TimeBase + PackTexts(17);
}
QByteArray SetRecord(int version, uint16_t samples = 400, float base = 80) {
    return Pack(samples) + Beam + Pack(base, 1, 2) + (version >= 3 ? TimeBase : QByteArray()) + PackTexts(16);
}

std::vector<float> NumbersOf(const CTofd& tofd) {
    return {tofd.base, tofd.displayDelay, tofd.range, tofd.probeDelay, tofd.velocity, tofd.gain};
}
const std::vector<float> AsShown = {80, 2, 45, 7.5F, 5920, 41.5F};

TEST(Tofd, ResultsGiveTheNumbersAsTheirTextsShowThem) {
    CTofd tofd;
    FileReader file(ResultBlock());
    ASSERT_TRUE(tofd.Read(file));
    EXPECT_EQ(file.Left(), 0);
    EXPECT_EQ(NumbersOf(tofd), AsShown);
    EXPECT_EQ(tofd.GetSampleCount(), 400);
    EXPECT_EQ(tofd.GetBeamRecord(), nullptr);

    FileWriter again;
    tofd.Write(again);
    EXPECT_EQ(again.Bytes(), Pack(uint16_t(400), 80.0F, 2.0F, 45.0F, 7.5F, 5920.0F) + PackTexts(17));

    FileWriter set;
    tofd.WriteToSet(set);
    EXPECT_EQ(set.Bytes().size(), SetRecord(6).size()) << "without a beam its place is kept";
    FileReader opened(set.Bytes());
    ASSERT_TRUE(tofd.ReadFromSet(opened, 6));
    EXPECT_EQ(tofd.GetBeamRecord(), nullptr);
}

TEST(Tofd, SetsKeepTheBeamAndFromVersion3OnTheExactNumbers) {
    CTofd tofd;
    FileReader old(SetRecord(2));
    ASSERT_TRUE(tofd.ReadFromSet(old, 2));
    EXPECT_EQ(old.Left(), 0);
    EXPECT_EQ(NumbersOf(tofd), AsShown);

    FileReader file(SetRecord(3));
    ASSERT_TRUE(tofd.ReadFromSet(file, 3));
    EXPECT_EQ(NumbersOf(tofd), (std::vector<float>{80, 2.25F, 45.25F, 7.25F, 5920.25F, 41.5F}));
    EXPECT_EQ(std::pair(tofd.flag, tofd.filter), std::pair(1, 2));
    FileWriter again;
    tofd.WriteToSet(again);
    EXPECT_EQ(again.Bytes(), SetRecord(6));
}

TEST(Tofd, RefusesDamagedRecords) {
    const auto readsResult = [](const QByteArray& bytes) {
        FileReader file(bytes);
        return CTofd().Read(file);
    };
    const auto readsSet = [](const QByteArray& bytes) {
        FileReader file(bytes);
        return CTofd().ReadFromSet(file, 6);
    };
    EXPECT_FALSE(readsResult(ResultBlock(401)));
    EXPECT_FALSE(readsSet(SetRecord(6, 401)));
    EXPECT_FALSE(readsResult(ResultBlock(400, NAN)));
    EXPECT_FALSE(readsSet(SetRecord(6, 400, INFINITY)));
    for (int size = 0; size < ResultBlock().size(); ++size) EXPECT_FALSE(readsResult(ResultBlock().left(size))) << size;
    for (int size = 0; size < SetRecord(6).size(); ++size) EXPECT_FALSE(readsSet(SetRecord(6).left(size))) << size;
}

}  // namespace
