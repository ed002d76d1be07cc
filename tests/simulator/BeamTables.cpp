#include "BeamTables.h"

#include <algorithm>

#include "Bytes.h"
#include "Log.h"

namespace sim {

namespace {

constexpr int RecordSize = 335;
constexpr int TimingSize = 324;
constexpr int GroupSize = 81;
constexpr int PulseWidthAt = 48;
constexpr int GainStageAt = 326;
constexpr int GainRangeAt = 327;
constexpr int GainFineAt = 328;
constexpr int DelayAt = 329;
constexpr int CellsAt = 332;
constexpr int CellSizeAt = 333;
constexpr int MostSamples = 400;

bool IsZero(const QByteArray& bytes) {
    return std::all_of(bytes.begin(), bytes.end(), [](char byte) { return byte == 0; });
}

}  // namespace

void BeamTables::TakeCount(const QByteArray& payload) {
    const int count = ValueAt<uint16_t>(payload, 0);
    if (count == 0) {
        m_log.Violation(QStringLiteral("beam count 0"));
    }
    if (count != m_count) {
        m_records.clear();
        m_samples.clear();
    }
    m_count = count;
}

void BeamTables::TakeRecords(const QByteArray& payload) {
    if (payload.size() != qsizetype(m_count) * RecordSize) {
        m_log.Violation(QStringLiteral("%1 bytes of records for %2 beams").arg(payload.size()).arg(m_count));
        return;
    }
    m_records = payload;
    m_unverified = true;
    for (int beam = 0; beam < m_count; ++beam) {
        CheckRecord(beam);
    }
}

void BeamTables::CheckRecord(int beam) const {
    const QByteArray record = m_records.mid(qsizetype(beam) * RecordSize, RecordSize);
    if (IsZero(record)) {
        return;  // a beam that fires no element
    }
    auto at = [&](int offset) { return int(uint8_t(record[offset])); };
    auto expect = [&](bool condition, const char* what) {
        if (!condition) {
            m_log.Violation(QStringLiteral("record of beam %1: %2").arg(beam).arg(QLatin1String(what)));
        }
    };
    expect(at(CellsAt) >= 1 && at(CellsAt) <= 200, "cells outside 1..200");
    expect(at(GainRangeAt) == 30 || at(GainRangeAt) == 175, "unknown gain range");
    expect(at(TimingSize) == 0 && at(TimingSize + 1) == 0, "reserved bytes not 0");
    if (!IsZero(record.left(TimingSize))) {  // else uploaded before the beam's timing was computed
        for (int group = 0; group < 4; ++group) {
            const int code = at(group * GroupSize + PulseWidthAt);
            expect(code >= 4 && code <= 116, "pulse width outside 4..116");
        }
    }
}

void BeamTables::TakeSampleCounts(const QByteArray& payload) {
    if (payload.size() != qsizetype(m_count) * 2) {
        m_log.Violation(QStringLiteral("%1 bytes of sample counts for %2 beams").arg(payload.size()).arg(m_count));
        return;
    }
    m_samples.resize(size_t(m_count));
    std::memcpy(m_samples.data(), payload.constData(), size_t(payload.size()));
    m_unverified = true;
    if (std::any_of(m_samples.begin(), m_samples.end(), [](uint16_t samples) { return samples > MostSamples; })) {
        m_log.Violation(QStringLiteral("a beam with more than 400 samples"));
    }
}

void BeamTables::Verify() {
    if (!m_unverified || !IsReady()) {
        return;
    }
    m_unverified = false;
    for (int beam = 0; beam < m_count; ++beam) {
        const QByteArray record = m_records.mid(qsizetype(beam) * RecordSize, RecordSize);
        const int cells = uint8_t(record[CellsAt]);
        if (!IsZero(record) && m_samples[size_t(beam)] != 2 * cells) {
            m_log.Violation(
                QStringLiteral("beam %1: %2 samples for %3 cells").arg(beam).arg(m_samples[size_t(beam)]).arg(cells));
        }
    }
}

void BeamTables::TakeBeamFormat(const QByteArray& payload) {
    const auto beam = ValueAt<int16_t>(payload, 0);
    if (beam < -1 || beam >= m_count) {
        m_log.Violation(QStringLiteral("sample format for beam %1 of %2").arg(beam).arg(m_count));
        return;
    }
    if (beam == -1) {
        m_formats.clear();
    }
    Remember({false, beam, 1, ValueAt<int32_t>(payload, 2) != 0});
}

void BeamTables::TakeRunFormat(const QByteArray& payload) {
    Remember({true, ValueAt<int32_t>(payload, 0), ValueAt<int16_t>(payload, 8), ValueAt<int32_t>(payload, 4) != 0});
}

void BeamTables::Remember(const Format& format) {
    std::erase_if(m_formats, [&](const Format& other) {
        return other.byOffset == format.byOffset && other.first == format.first;
    });
    m_formats.push_back(format);
}

BeamTables::Receiver BeamTables::GetReceiver(int beam) const {
    const QByteArray record = m_records.mid(qsizetype(beam) * RecordSize, RecordSize);
    if (record.size() < RecordSize) {
        return {};
    }
    auto at = [&](int offset) { return int(uint8_t(record[offset])); };
    auto word = [&](int offset) { return at(offset) * 256 + at(offset + 1); };
    const bool secondStage = (at(GainStageAt) & 1) != 0, highRange = at(GainRangeAt) == 175;
    const int base = secondStage ? (highRange ? 55 : 40) : (highRange ? 15 : 0);
    // A cell of raw samples gives two output samples.
    return {base + (at(GainFineAt) - 1) / 5.1, word(DelayAt), (word(CellSizeAt) + 1) / 2.0};
}

std::vector<bool> BeamTables::GetRfBeams() const {
    std::vector<bool> rf(size_t(m_count), false);
    auto set = [&](int first, int beams, bool value) {
        for (int beam = std::max(first, 0); beam < std::min(first + beams, m_count); ++beam) {
            rf[size_t(beam)] = value;
        }
    };
    // Runs are given by sample offsets, which have a meaning only together with the present counts.
    for (const Format& format : m_formats) {
        if (!format.byOffset) {
            set(format.first, format.first < 0 ? m_count + 1 : 1, format.rf);
            continue;
        }
        int32_t offset = 0;
        for (int beam = 0; beam < int(m_samples.size()); offset += m_samples[size_t(beam++)]) {
            if (offset == format.first) {
                set(beam, format.beams, format.rf);
                break;
            }
        }
    }
    return rf;
}

}  // namespace sim
