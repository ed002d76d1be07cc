// What the client uploaded about its beams: how many, their firing records, their sample counts, and which of them
// deliver signed samples. Owned by the instrument; the frame source reads it.
#pragma once

#include <QByteArray>
#include <cstdint>
#include <vector>

namespace sim {

class Log;

class BeamTables {
 public:
    explicit BeamTables(Log& log) : m_log(log) {}

    void TakeCount(const QByteArray& payload);
    void TakeRecords(const QByteArray& payload);
    void TakeSampleCounts(const QByteArray& payload);

    // Signed or rectified samples for one beam (-1: all) or for the beams from a sample offset on.
    void TakeBeamFormat(const QByteArray& payload);
    void TakeRunFormat(const QByteArray& payload);

    // Compares counts with records; to be called when no upload is under way.
    void Verify();

    bool IsReady() const { return m_count > 0 && !m_records.isEmpty() && !m_samples.empty(); }
    int GetCount() const { return m_count; }
    const std::vector<uint16_t>& GetSampleCounts() const { return m_samples; }
    std::vector<bool> GetRfBeams() const;

    // How one beam is received; times in units of 10 ns.
    struct Receiver {
        double gain = 0;  // dB
        int delay = 0;    // from the pulse to the first sample
        double step = 1;  // from one sample to the next
    };
    Receiver GetReceiver(int beam) const;

 private:
    struct Format {
        bool byOffset;
        int32_t first;  // beam, or first sample of the run
        int16_t beams;
        bool rf;
    };

    void CheckRecord(int beam) const;
    void Remember(const Format& format);

    Log& m_log;
    int m_count = 0;
    QByteArray m_records;
    std::vector<uint16_t> m_samples;
    std::vector<Format> m_formats;
    bool m_unverified = false;
};

}  // namespace sim
