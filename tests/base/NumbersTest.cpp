#include <gtest/gtest.h>

#include <QLocale>
#include <clocale>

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
