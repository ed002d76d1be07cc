#include "defects/DefectScan.h"

namespace {

struct Run {
    int first, end;
};

// What one of `pixels` covers of `count`, if only in part.
Run CoveredBy(int pixel, int pixels, int count) {
    return {int(int64_t{count} * pixel / pixels), int((int64_t{count} * (pixel + 1) + pixels - 1) / pixels)};
}

}  // namespace

ByteImage FitLevels(const ByteImage& from, QSize size) {
    return FitLevels(from, size, 0, from.Width());
}

ByteImage FitLevels(const ByteImage& from, QSize size, int firstColumn, int count) {
    ByteImage to(size.width(), size.height(), Background);
    if (from.IsEmpty() || count < 1 || firstColumn < 0 || firstColumn + count > from.Width()) return to;
    std::vector<Run> columns;
    for (int x = 0; x < to.Width(); ++x) columns.push_back(CoveredBy(x, to.Width(), count));

    std::vector<uint8_t> line;
    for (int y = 0; y < to.Height(); ++y) {
        line.assign(size_t(count), Cleared);
        uint8_t* const strongest = line.data();
        const Run rows = CoveredBy(y, to.Height(), from.Height());
        for (int row = rows.first; row < rows.end; ++row) {
            const uint8_t* levels = from.Row(row) + firstColumn;
            for (int x = 0; x < count; ++x) strongest[x] = std::min(strongest[x], levels[x]);
        }
        uint8_t* pixel = to.Row(y);
        for (const Run& run : columns) *pixel++ = *std::min_element(strongest + run.first, strongest + run.end);
    }
    return to;
}
