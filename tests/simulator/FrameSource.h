// Makes the samples of phased-array frames: a ramp that shows every slice and offset error, a picture
// of a weld, the echoes of a plate, or those of a weld with flaws. Owned by the session.
#pragma once

#include <QByteArray>
#include <cstdint>
#include <random>

#include "BeamTables.h"
#include "EchoSource.h"

namespace sim {

struct Settings;

class FrameSource {
 public:
    explicit FrameSource(const Settings& settings);

    // The samples of all beams, back to back. `place`: of the probes along the scan.
    QByteArray MakeSamples(const BeamTables& tables, int frame, double place);

 private:
    void ListenToScene(const BeamTables& tables, double place, int16_t* sample);
    bool HasContact(const BeamRecord& record, double place) const;
    int16_t GetWeldSample(int beam, int index, bool rf, bool hasContact);
    int16_t GetPlateSample(const BeamRecord::Receiver& receiver, int index, bool rf);

    const Settings& m_settings;
    std::minstd_rand m_random;
    std::optional<EchoSource> m_echoes;
};

}  // namespace sim
