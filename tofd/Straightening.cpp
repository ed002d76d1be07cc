#include "tofd/Straightening.h"

#include <numeric>

#include "tofd/TofdData.h"

namespace {

constexpr double LeastCorrelation = 0.7;
constexpr double FarthestHandicap = 0.15;  // of a match half a window away

std::vector<int16_t> AroundZero(std::span<const uint16_t> samples) {
    std::vector<int16_t> centred(samples.size());
    std::ranges::transform(samples, centred.begin(), [](uint16_t sample) { return int16_t(sample - TofdZero); });
    return centred;
}

struct Sums {
    int64_t plain = 0, squares = 0;

    void Add(int64_t value, int sign = 1) { plain += sign * value, squares += sign * value * value; }
    double GetSpread(int count) const { return double(count * squares - plain * plain); }
};

// A tip's echo in the window can make the next cycle of the wave the best match, but a probe's lift changes slowly: of
// peaks that match nearly as well, the nearer one holds.
std::optional<int> ChoosePeak(const std::vector<double>& matches, int unmoved, int reach) {
    std::optional<int> best;
    double bestScore = 0;
    for (int i = 0; i < std::ssize(matches); ++i) {
        const double match = matches[size_t(i)];
        const bool isPeak = (i == 0 || match > matches[size_t(i) - 1]) &&
                            (i + 1 == std::ssize(matches) || match >= matches[size_t(i) + 1]);
        const double score = match - FarthestHandicap * std::abs(i - unmoved) / reach;
        if (isPeak && match >= LeastCorrelation && score > bestScore) bestScore = score, best = i - unmoved;
    }
    return best;
}

}  // namespace

std::optional<int> FindShift(std::span<const uint16_t> a, std::span<const uint16_t> b, int start, int count) {
    const int samples = int(a.size());
    const int first = std::max(0, start - count / 2), last = std::min(samples - count, start + count / 2 - 1);
    if (start < 0 || start + count > samples || last < first) return {};
    const std::vector<int16_t> window = AroundZero(a.subspan(size_t(start), size_t(count)));
    const std::vector<int16_t> other = AroundZero(b.subspan(size_t(first), size_t(last - first + count)));

    Sums ofWindow, ofOther;
    for (const int16_t value : window) ofWindow.Add(value);
    for (int i = 0; i < count - 1; ++i) ofOther.Add(other[size_t(i)]);
    std::vector<double> matches;
    for (int place = first; place <= last; ++place) {
        const int16_t* const candidate = other.data() + (place - first);
        ofOther.Add(candidate[count - 1]);
        const int64_t products = std::inner_product(window.data(), window.data() + count, candidate, int32_t{0});
        const double spread = std::sqrt(ofWindow.GetSpread(count) * ofOther.GetSpread(count));
        matches.push_back(spread > 0 ? double(count * products - ofWindow.plain * ofOther.plain) / spread : 0);
        ofOther.Add(candidate[0], -1);
    }
    return ChoosePeak(matches, start - first, count / 2);
}

Straightening Straighten(const TofdRegion& region, int columns,
                         const std::function<std::span<const uint16_t>(int)>& getColumn) {
    Straightening result{{}, std::vector<int>(size_t(columns))};
    if (!region.on || getColumn(region.reference).empty()) return result;
    const auto walk = [&](int step, int end) {
        int column = region.reference;
        for (; (end - column) * step > 0 && !getColumn(column + step).empty(); column += step) {
            const int before = result.shifts[size_t(column)];
            const auto shift = FindShift(getColumn(column), getColumn(column + step), region.top + before,
                                         region.bottom - region.top + 1);
            if (!shift) break;
            result.shifts[size_t(column + step)] = before + *shift;
        }
        return column;
    };
    const int left = walk(-1, region.left), right = walk(1, region.right);
    if (left < right) result.region = {true, left, region.top, right, region.bottom, region.reference};
    return result;
}
