// Where the probe really is along the weld, in mm from the place where the encoder was last set to 0. Part of the
// settings: the options "speed" and "position" move it, the encoders read it.
#pragma once

#include <QElapsedTimer>
#include <algorithm>
#include <cmath>

namespace sim {

class Travel {
 public:
    Travel() { m_clock.start(); }

    double GetPlace() const { return m_start + m_speed * double(m_clock.elapsed()) / 1000.0; }

    // Half a millimetre is one step; odd samples fall where even ones rise, so that the peaks of several places tell
    // the first and the last.
    static int GetPlaceSample(double place, int index) {
        const int step = std::clamp(int(std::lround(2 * place)), 0, 511);
        return index % 2 ? 511 - step : step;
    }

    void SetSpeed(double speed) { Continue(GetPlace(), speed); }
    void HoldAt(double place) { Continue(place, 0); }
    void Reset() { Continue(0, m_speed); }

 private:
    void Continue(double place, double speed) {
        m_start = place;
        m_speed = speed;
        m_clock.start();
    }

    double m_start = 0;
    double m_speed = 10;  // mm/s
    QElapsedTimer m_clock;
};

}  // namespace sim
