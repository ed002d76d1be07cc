#include "FrameSource.h"

#include <cstdlib>

#include "BeamTables.h"
#include "Settings.h"

namespace sim {

namespace {

// A triangular echo: full height in the middle, nothing outside its width.
int Echo(int index, int centre, int height, int width) {
    const int half = (width + 1) / 2;
    const int distance = std::abs(index - centre);
    return distance < half ? height * (half - distance) / half : 0;
}

}  // namespace

FrameSource::FrameSource(const Settings& settings) : m_settings(settings), m_random(settings.seed) {}

QByteArray FrameSource::MakeSamples(const BeamTables& tables, int frame) {
    const std::vector<uint16_t>& counts = tables.GetSampleCounts();
    const std::vector<bool> rf = tables.GetRfBeams();
    qsizetype total = 0;
    for (const uint16_t count : counts) {
        total += count;
    }
    QByteArray payload(total * 2, Qt::Uninitialized);
    auto* sample = reinterpret_cast<int16_t*>(payload.data());
    for (int beam = 0; beam < int(counts.size()); ++beam) {
        const bool isSigned = rf[size_t(beam)];
        for (int i = 0; i < counts[size_t(beam)]; ++i) {
            *sample++ = m_settings.weld ? GetWeldSample(beam, i, isSigned)
                                        : int16_t((7 * beam + i + 13 * frame) % 512 - (isSigned ? 256 : 0));
        }
    }
    return payload;
}

int16_t FrameSource::GetWeldSample(int beam, int index, bool rf) {
    int value = int(m_random() % 16);
    value = std::max(value, Echo(index, 60 + beam % 200, 400, 9));
    if (!m_settings.couplingLost) {
        value = std::max(value, Echo(index, 300, 450, 9));
    }
    // An RF trace swings about 0 with half the height.
    return int16_t(rf ? (index % 2 == 0 ? value / 2 : -value / 2) : value);
}

}  // namespace sim
