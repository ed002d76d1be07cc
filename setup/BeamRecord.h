// The record from which the instrument fires and samples one beam: 335 bytes, numbers of two bytes with the high byte
// first. The pulser-receiver set fills it, the shot table keeps one for each shot, the hub sends them.
#pragma once

#include <array>
#include <cstdint>

struct BEAM_RECORD {
    // Four slots of 81 bytes come first: 16 zeros, 16 receive delay codes, pulse width, 16 emit delay codes.
    static constexpr int SlotSize = 81;
    static constexpr int GainStage = 326;  // bit 0: 40 dB more; bit 2: pair of TOFD probes
    static constexpr int GainRange = 327;  // 30 or 175
    static constexpr int GainFine = 328;
    static constexpr int DisplayDelay = 329;  // two bytes, 10 ns
    static constexpr int Remainder = 331;     // raw samples left over after the cells
    static constexpr int Cells = 332;         // 1 to 200, two samples each
    static constexpr int CellSize = 333;      // two bytes, raw samples of a cell - 1
    static constexpr int Size = 335;

    std::array<uint8_t, Size> bytes{};  // zero: every element off

    void SetGain(float dB);  // the three gain bytes; the stage loses its TOFD bit
    bool operator==(const BEAM_RECORD&) const = default;
};
static_assert(sizeof(BEAM_RECORD) == BEAM_RECORD::Size);
