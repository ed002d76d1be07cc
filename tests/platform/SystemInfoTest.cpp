#include <gtest/gtest.h>

#include "platform/SystemInfo.h"
#include "tests/support/FullDisk.h"

TEST(SystemInfo, SecondStartIsNotTheFirstEvenOnAFullDisk) {
    {
        const FullDisk full(0);
        const SingleInstance first("VORLISONLYONE");
        EXPECT_TRUE(first.IsFirst());
        EXPECT_FALSE(SingleInstance("VORLISONLYONE").IsFirst());
    }
    EXPECT_TRUE(SingleInstance("VORLISONLYONE").IsFirst());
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
