#include "defects/DefectScan.h"

#include "cscan/MapImages.h"

namespace {

struct Run {
    int first, end;
};

// What one of `pixels` covers of `count`, if only in part.
Run CoveredBy(int pixel, int pixels, int count) {
    return {int(int64_t{count} * pixel / pixels), int((int64_t{count} * (pixel + 1) + pixels - 1) / pixels)};
}

}  // namespace

std::vector<bool> FindMissedLines(const DefectScan& scan) {
    if (scan.missed) return *scan.missed;
    const CScanVolume& volume = *scan.volume;
    const MapColumns columns(volume, scan.side.Width());
    std::vector<bool> missed;
    for (int line = 0; line < volume.positionCount; ++line) {
        const uint8_t* const row = scan.side.IsEmpty() ? nullptr : scan.side.Row(0);
        missed.push_back(!volume.positions.empty() ? GetShownSamples(volume.positions, line).empty()
                                                   : row && std::count(row + columns.GetFirst(line),
                                                                       row + columns.GetEnd(line), Background) > 0);
    }
    return missed;
}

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
