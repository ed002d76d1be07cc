#include "setup/BeamRecord.h"

#include "app/base/Numbers.h"

void BEAM_RECORD::SetGain(float dB) {
    // Two amplifier stages with two ranges each; the fine code covers what is left, 5.1 steps for each dB.
    const bool second = dB > 40;
    const bool high = dB > 65 || (dB > 25 && !second);
    const float base = dB > 65 ? 55.f : second ? 40.f : high ? 15.f : 0.f;
    const float rest = dB - base;
    bytes[GainStage] = second;
    bytes[GainRange] = high ? 175 : 30;
    bytes[GainFine] = static_cast<uint8_t>(RoundHalfAway(static_cast<double>(rest) * 5.1 + 1));
}
