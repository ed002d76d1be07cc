// Small number helpers that every room uses, so that all roundings of the program agree.
#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

// Nearest whole number, halves away from zero. Not a number gives 0; values beyond int are clamped.
inline int RoundHalfAway(double x) {
    if (std::isnan(x)) return 0;
    const double r = x >= 0 ? x + 0.5 : x - 0.5;
    if (r >= std::numeric_limits<int>::max()) return std::numeric_limits<int>::max();
    if (r <= std::numeric_limits<int>::min()) return std::numeric_limits<int>::min();
    return static_cast<int>(r);
}
