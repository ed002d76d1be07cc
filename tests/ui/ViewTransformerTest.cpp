#include <gtest/gtest.h>

#include "ui/ViewTransformer.h"

namespace {

TEST(ViewTransformer, MapsBothWays) {
    struct Case {
        const char* name;
        int pixels, origin, sign;
        float world, value;
        int pixel;
    };
    const Case cases[] = {
        {"forward", 101, 10, 1, 50, 25, 60},    {"backward", 101, 110, -1, 50, 25, 60},
        {"half a pixel", 11, 0, 1, 100, 25, 3}, {"half a pixel below 0", 11, 0, 1, 100, -25, -3},
        {"far off", 800, 0, 1, 1, 1000, 32767}, {"far off, backward", 800, 0, -1, 1, 1000, -32768},
        {"one pixel", 1, 7, 1, 50, 25, 7},      {"no world", 100, 7, 1, 0, 25, 7},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        CViewTransformer map;
        map.Set(c.world, c.world, c.pixels, c.pixels, c.origin, c.origin, c.sign, c.sign);
        EXPECT_EQ(map.WorldToScreenX(c.value), c.pixel);
        EXPECT_EQ(map.WorldToScreenY(c.value), c.pixel);
    }
    CViewTransformer map;
    map.Set(50, 20, 101, 41, 10, 40, 1, -1);
    EXPECT_FLOAT_EQ(map.ScreenToWorldX(60), 25);
    EXPECT_FLOAT_EQ(map.ScreenToWorldY(20), 10);
    map.Set(50, 20, 1, 1, 10, 40, 1, -1);
    EXPECT_FLOAT_EQ(map.ScreenToWorldX(60), 0);
}

}  // namespace
