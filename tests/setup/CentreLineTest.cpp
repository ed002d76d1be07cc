#include <gtest/gtest.h>

#include "setup/CentreLine.h"

TEST(CentreLine, TellsPlacesInWordsFromBothSides) {
    const CentreLine west{34}, east{34, true};
    const struct {
        float start, end;
        bool inch;
        const char *seenFromWest, *seenFromEast;
    } cases[] = {{35, 39, false, "1 - 5 mm East", "1 - 5 mm West"},
                 {33, 41, false, "1 mm West - 7 mm East", "7 mm West - 1 mm East"},
                 {31.5f, 33.96f, false, "0 - 2.5 mm West", "0 - 2.5 mm East"},
                 {34, 34.256f, true, "0 - 0.26 in East", "0 - 0.26 in West"}};
    for (const auto& each : cases) {
        EXPECT_EQ(west.Describe(each.start, each.end, each.inch).toStdString(), each.seenFromWest);
        EXPECT_EQ(east.Describe(each.start, each.end, each.inch).toStdString(), each.seenFromEast);
    }
    EXPECT_EQ(east.Describe(31, false), "3 mm East");
    EXPECT_EQ(east.Keep(east.Show(31)), 31);
}
