// Notices that frames which should come do not, so that nobody takes the last picture for a live one. The instrument
// session owns it, tells it what happens to the data, and lets it check a few times a second.
#pragma once

#include <QElapsedTimer>
#include <chrono>
#include <functional>

class SilenceWatch {
 public:
    void SetHandler(std::function<void(bool silent)> onSilence);

    // A frame came, or none could be expected until now.
    void Restart();
    // Frames are expected, each within `frameTime` of the last.
    void Check(std::chrono::duration<double> frameTime);
    // Frames are expected, and none can come.
    void GiveUp() { Tell(true); }

    bool IsSilent() const { return m_silent; }

 private:
    void Tell(bool silent);

    std::function<void(bool)> m_onSilence;
    QElapsedTimer m_clock;
    std::chrono::duration<double> m_lateness{};  // at the last check
    bool m_silent = false;
};
