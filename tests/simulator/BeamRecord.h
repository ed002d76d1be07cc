// The 335 bytes from which the instrument fires and samples one beam, taken apart. The beam tables hold one for each
// beam.
#pragma once

#include <QByteArray>
#include <array>
#include <cstdint>

namespace sim {

class Check;
struct Model;

class BeamRecord {
 public:
    static constexpr int Size = 335;

    // By channel of the instrument, from 0. Code 0: takes no part; else the delay in steps of 5 ns, plus one.
    using Delays = std::array<uint16_t, 64>;

    // How the beam is received; times in units of 10 ns.
    struct Receiver {
        double gain = 0;  // dB
        int delay = 0;    // from the pulse to the first sample
        double step = 1;  // from one sample to the next
    };

    explicit BeamRecord(QByteArray bytes) : m_bytes(std::move(bytes)) {}

    // A client fills the two halves of a record one after the other, and may upload it in between.
    bool IsFilled() const { return HasTiming() && HasReceiver(); }
    // Of the halves that are there.
    void CheckFields(Check& check, const Model& model) const;

    Delays GetEmitDelays() const;
    Delays GetReceiveDelays() const;
    // Whether an element of that socket, which has so many channels, sends or listens.
    bool UsesSocket(int socket, int channels) const;
    Receiver GetReceiver() const;
    int GetSampleCount() const;

    bool operator==(const BeamRecord&) const = default;

 private:
    bool HasTiming() const;
    bool HasReceiver() const;
    void CheckTiming(Check& check, const Model& model) const;
    void CheckGain(Check& check) const;
    void CheckWindow(Check& check) const;

    Delays GetDelays(int offsetInSlot) const;
    bool IsZero(int offset, int count) const { return m_bytes.mid(offset, count).count('\0') == count; }
    int Byte(int offset) const { return uint8_t(m_bytes[offset]); }
    int Word(int offset) const { return Byte(offset) * 256 + Byte(offset + 1); }

    QByteArray m_bytes;
};

}  // namespace sim
