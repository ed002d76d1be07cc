#include "FrameSource.h"

#include <algorithm>
#include <cmath>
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

QByteArray FrameSource::MakeSamples(const BeamTables& tables, int frame, double place) {
    const std::vector<uint16_t>& counts = tables.GetSampleCounts();
    const std::vector<bool>& rf = tables.GetRfBeams();
    qsizetype total = 0;
    for (const uint16_t count : counts) total += count;
    QByteArray payload(total * 2, Qt::Uninitialized);
    auto* sample = reinterpret_cast<int16_t*>(payload.data());
    if (m_settings.scene.GetPart() && !m_settings.plate) {
        ListenToScene(tables, place, sample);
        return payload;
    }
    for (int beam = 0; beam < int(counts.size()); ++beam) {
        const bool isSigned = rf[size_t(beam)];
        const BeamRecord& record = tables.GetRecords()[size_t(beam)];
        const BeamRecord::Receiver receiver = record.GetReceiver();
        const bool hasContact = HasContact(record, place);
        for (int i = 0; i < counts[size_t(beam)]; ++i) {
            if (m_settings.plate) {
                *sample++ = GetPlateSample(receiver, i, isSigned);
                continue;
            }
            if (m_settings.places) {
                *sample++ = int16_t(Travel::GetPlaceSample(place, i) - (isSigned ? 256 : 0));
                continue;
            }
            *sample++ = m_settings.weld ? GetWeldSample(beam, i, isSigned, hasContact)
                                        : int16_t((7 * beam + i + 13 * frame) % 512 - (isSigned ? 256 : 0));
        }
    }
    return payload;
}

void FrameSource::ListenToScene(const BeamTables& tables, double place, int16_t* sample) {
    if (!m_echoes || m_echoes->GetRevision() != m_settings.scene.GetRevision())
        m_echoes.emplace(m_settings.scene, m_settings.model->elements);
    for (size_t beam = 0; beam < tables.GetSampleCounts().size(); ++beam) {
        const bool isSigned = tables.GetRfBeams()[beam];
        const std::vector<int16_t>& echoes = m_echoes->Listen(beam, tables.GetRecords()[beam], isSigned, place);
        const size_t heard = HasContact(tables.GetRecords()[beam], place) ? echoes.size() : 0;
        for (size_t i = 0, count = tables.GetSampleCounts()[beam]; i < count; ++i) {
            const int echo = i < heard ? echoes[i] : 0, noise = int(m_random() % 9);
            *sample++ = int16_t(isSigned ? std::clamp(echo + noise - 4, -511, 511) : std::max(echo, noise));
        }
    }
}

// A beam from one probe to the other needs both.
bool FrameSource::HasContact(const BeamRecord& record, double place) const {
    return std::ranges::none_of(std::array{West, East}, [&](Side side) {
        return !m_settings.scene.HasContact(side, place) && record.UsesSocket(side, m_settings.model->elements);
    });
}

int16_t FrameSource::GetWeldSample(int beam, int index, bool rf, bool hasContact) {
    int value = int(m_random() % 16);
    value = std::max(value, Echo(index, 60 + beam % 200, 400, 9));
    if (hasContact) value = std::max(value, Echo(index, 300, 450, 9));
    // An RF trace swings about 0 with half the height.
    return int16_t(rf ? (index % 2 == 0 ? value / 2 : -value / 2) : value);
}

// The back wall answers every 12 microseconds, each time at half the height.
int16_t FrameSource::GetPlateSample(const BeamRecord::Receiver& receiver, int index, bool rf) {
    constexpr double Period = 1200, HalfWidth = 40, Wave = 20;  // 10 ns
    const double factor = std::pow(10, (receiver.gain - 40) / 20);
    double swing = 0;  // the strongest raw sample that falls on this one
    for (double time = receiver.delay + index * receiver.step, end = time + receiver.step; time < end; ++time) {
        const double echo = std::max(1.0, std::round(time / Period));
        const double away = time - echo * Period;
        if (std::abs(away) > 4 * HalfWidth) continue;
        const double height = 800 * std::pow(0.5, echo) * std::exp(-(away / HalfWidth) * (away / HalfWidth)) * factor;
        const double here = height * std::cos(away / Wave * 2 * 3.14159265);
        swing = std::abs(here) > std::abs(swing) ? here : swing;
    }
    const int noise = int(m_random() % 8);
    return rf ? int16_t(std::clamp(swing / 2 + noise - 4, -511.0, 512.0))
              : int16_t(std::clamp(std::abs(swing) + noise, 0.0, 1023.0));
}

}  // namespace sim
