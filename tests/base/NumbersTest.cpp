#include <gtest/gtest.h>

#include <QLocale>
#include <clocale>

#include "base/LengthText.h"
#include "base/Numbers.h"

TEST(Numbers, RoundsHalvesAwayFromZero) {
    const double infinity = std::numeric_limits<double>::infinity();
    const std::pair<double, int> cases[] = {{0.5, 1},
                                            {-0.5, -1},
                                            {2.5, 3},
                                            {-2.5, -3},
                                            {0.49, 0},
                                            {NAN, 0},
                                            {3e9, INT_MAX},
                                            {-3e9, INT_MIN},
                                            {1e300, INT_MAX},
                                            {-infinity, INT_MIN},
                                            {2147483646.6, INT_MAX}};
    for (const auto& [value, rounded] : cases) EXPECT_EQ(RoundHalfAway(value), rounded) << value;
}

// The instrument's texts have a decimal point, whatever the computer's language writes.
TEST(Numbers, TextsDoNotFollowTheSystemsLanguage) {
    const std::string before = std::setlocale(LC_NUMERIC, nullptr);
    std::setlocale(LC_NUMERIC, "de_DE.UTF-8");  // a plain system may lack it
    const QLocale localeBefore;
    QLocale::setDefault(QLocale(QLocale::German));

    EXPECT_EQ(FormatNumber("%3.1f", 12345.678), "12345.7");
    EXPECT_EQ(FormatNumber("%6.2f mm", -1.5), " -1.50 mm");
    EXPECT_EQ(FormatNumber(0.126, 2), "0.13");
    EXPECT_EQ(FormatNumber("%5.1f mm", -0.04), "  0.0 mm");
    EXPECT_EQ(FormatNumber("%.2f", -0.04), "-0.04");
    EXPECT_EQ(FormatNumber(-0.04, 1), "0.0");
    EXPECT_EQ(FormatNumber(-0.06, 1), "-0.1");
    EXPECT_EQ(FormatNumber(-20, 0), "-20");
    const std::pair<const char*, double> numbers[] = {
        {"1.5", 1.5}, {" +2.25 mm", 2.25}, {"-.5", -0.5}, {"1,5", 1}, {"1e2", 100}, {"", 0}, {"mm", 0}, {"nan", 0}};
    for (const auto& [text, value] : numbers) EXPECT_EQ(ParseNumber(QString(text)), value) << text;
    const std::pair<const char*, float> values[] = {{"L=12.5 mm", 12.5F}, {"A = 1 = 2 ", 0}, {"L=12.5", 0},
                                                    {"12.5 mm", 0},       {"S=-3 =4 ", -3},  {"", 0}};
    for (const auto& [text, value] : values) EXPECT_EQ(ParseValueAfterEquals(QString(text)), value) << text;

    QLocale::setDefault(localeBefore);
    std::setlocale(LC_NUMERIC, before.c_str());
}

TEST(Numbers, TrimsEndZeros) {
    const std::pair<const char*, const char*> cases[] = {
        {"10", "10"},           {"10.0", "10"}, {"0.50", "0.5"},       {"100.", "100"},
        {"0.50 mm", "0.50 mm"}, {"0.00", "0"},  {"-10.050", "-10.05"}, {"", ""}};
    for (const auto& [text, trimmed] : cases) EXPECT_EQ(TrimEndZeros(text), trimmed) << text;
}

TEST(Numbers, ALengthHasItsUnit) {
    EXPECT_EQ(FormatLength(12.5, false), "12.5 mm");
    EXPECT_EQ(FormatLength(0.5, true), "0.50 in");
    EXPECT_EQ(FormatLength(0.5, true, {1, 3}, EndZeros::Trimmed), "0.5 in");
    EXPECT_EQ(FormatLength(-0.04, false, {}, EndZeros::Trimmed), "0 mm");
    EXPECT_EQ(FormatLength(120, false, {0, 2}, EndZeros::Trimmed), "120 mm");
}
