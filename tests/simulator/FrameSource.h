// Makes the samples of phased-array frames: a ramp that shows every slice and offset error, a picture
// of a weld, or the echoes of a plate. Owned by the session.
#pragma once

#include <QByteArray>
#include <cstdint>
#include <random>

#include "BeamTables.h"

namespace sim {

struct Settings;

class FrameSource {
 public:
    explicit FrameSource(const Settings& settings);

    // The samples of all beams, back to back.
    QByteArray MakeSamples(const BeamTables& tables, int frame);

 private:
    int16_t GetWeldSample(int beam, int index, bool rf);
    int16_t GetPlateSample(const BeamRecord::Receiver& receiver, int index, bool rf);

    const Settings& m_settings;
    std::minstd_rand m_random;
};

}  // namespace sim
