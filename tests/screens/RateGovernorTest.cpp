#include <gtest/gtest.h>

#include <QTest>

#include "screens/RateGovernor.h"

TEST(RateGovernor, OnePeriod) {
    const struct {
        std::optional<float> rate;
        uint32_t shown, dropped;
        std::optional<float> next;
    } cases[] = {{{}, 500, 100, 125},     {{}, 0, 0, 2},     {40, 100, 50, 30}, {110, 100, 10, 120},
                 {50, 100, 25, {}},       {120, 600, 0, {}}, {40, 10, 90, 2},   {2, 10, 90, {}},
                 {40, 100000, 50000, 30}, {40, 0, 7, 2},     {40, 0, 0, {}}};
    for (const auto& c : cases)
        EXPECT_EQ(GovernRate(c.rate, {c.shown, c.dropped, 5}), c.next) << c.shown << " shown, " << c.dropped;
}

TEST(RateGovernor, SettlesAQuarterAboveWhatTheScreenDrawsAndFollowsIt) {
    std::optional<float> rate;
    for (const float draws : {40.f, 60.f, 20.f}) {
        for (int period = 0; period < 20; ++period) {
            const float stream = rate.value_or(MostDataRate), shown = std::min(stream, draws);
            if (const auto next = GovernRate(rate, {uint32_t(shown * 5), uint32_t((stream - shown) * 5), 5}))
                rate = next;
            if (draws == 40) {
                EXPECT_EQ(rate, 50);
            }
        }
        EXPECT_NEAR(*rate, 1.25 * draws, 0.05 * draws);
    }
}

TEST(RateGovernor, APeriodWithAStandstillSaysNothing) {
    CRateGovernor governor;
    std::atomic<int> reports = 0;
    governor.Start(std::chrono::milliseconds(5), [&](float) {
        if (++reports > 1) return;
        governor.CountDropped(1000000);
        governor.DisregardPeriod();
    });
    const auto reaches = [&](int count) { return governor.CountDisplayed(1000), reports >= count; };
    ASSERT_TRUE(QTest::qWaitFor([&] { return reaches(1); }, 20000));
    EXPECT_FALSE(QTest::qWaitFor([&] { return reaches(2); }, 200));
}

TEST(RateGovernor, APulledCableIsNoSlowScreen) {
    CRateGovernor governor;
    std::atomic<int> reports = 0;
    governor.Start(std::chrono::milliseconds(1100), [&](float) { ++reports; });
    QTest::qWait(1300);
    governor.CountDropped(1000000);  // the instrument tells it when the link is back
    governor.CountDisplayed(1);
    QTest::qWait(1100);
    EXPECT_EQ(reports, 0);
    const auto goesOn = [&] { return governor.CountDisplayed(1), reports > 0; };
    EXPECT_TRUE(QTest::qWaitFor(goesOn, 20000));
}

TEST(RateGovernor, CountsEachPeriodAnewAndStopsAtOnce) {
    CRateGovernor governor;
    std::atomic<int> reports = 0;
    std::atomic<float> last = 0;
    governor.Start(std::chrono::milliseconds(5), [&](float rate) {
        last = rate;
        if (++reports == 1) governor.CountDropped(1000000);  // would hold the rate down if it counted for ever
    });
    const auto reaches = [&](float rate) {
        governor.CountDisplayed(1);
        return reports > 1 && last == rate;
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return reaches(MostDataRate); }, 20000));
    governor.Start(std::chrono::hours(1), [](float) { ADD_FAILURE(); });
    governor.Stop();
}
