#include "setup/LevelLimits.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float SmallestAmplitude = 0.0001f;

}  // namespace

bool LevelLimits::AreUsable() const {
    return std::isfinite(lower) && std::isfinite(upper) && upper > lower && (dac || lower >= SmallestAmplitude);
}

double LevelLimits::DecibelAt(double share) const {
    const double value = double{upper} - share * GetSpan();
    return dac ? value : std::clamp(20 * std::log10(value) + 40, 0.0, 42.0);
}
