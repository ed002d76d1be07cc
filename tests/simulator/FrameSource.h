// Makes the samples of phased-array frames: a ramp that shows every slice and offset error, or a picture of a weld.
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
    int16_t GetPlateSample(const BeamTables::Receiver& receiver, int index, bool rf);

    const Settings& m_settings;
    std::minstd_rand m_random;
};

}  // namespace sim
