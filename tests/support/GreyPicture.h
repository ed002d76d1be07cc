// Pictures of levels for paper without colours.
#pragma once

#include <gtest/gtest.h>

#include <QImage>

// They differ in their echoes alone, and those are greys. Some lie under coloured lettering.
inline void ExpectEchoesInGrey(const QImage& grey, const QImage& colored) {
    ASSERT_EQ(grey.size(), colored.size());
    int echoes = 0, tinted = 0;
    for (int y = 0; y < grey.height(); ++y)
        for (int x = 0; x < grey.width(); ++x) {
            const QColor color = grey.pixelColor(x, y);
            if (color == colored.pixelColor(x, y)) continue;
            ++echoes;
            tinted += color.saturation() > 0;
        }
    EXPECT_GT(echoes, 20);
    EXPECT_LE(tinted * 20, echoes);
}
