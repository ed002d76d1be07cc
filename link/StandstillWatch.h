// Notices that the program's GUI thread has stood still, whether for suspend, swapping or long work. The instrument
// went on meanwhile: what comes in the first second afterwards may have waited in the sockets. For queued mode; GUI
// thread.
#pragma once

#include <cstdint>
#include <utility>

#include "platform/SystemInfo.h"

class StandstillWatch {
 public:
    // `longest`: microseconds that may lie between two calls without being a standstill.
    explicit StandstillWatch(int64_t longest) : m_longest(longest) {}

    // Nobody has called for a while, and that was no standstill.
    void Restart() { m_aliveAt = SystemInfo::CounterMicroseconds(); }

    // Answers the present time.
    int64_t Check() {
        const int64_t now = SystemInfo::CounterMicroseconds();
        if (now - std::exchange(m_aliveAt, now) > m_longest) m_catchUpEnd = now + CatchUpTime;
        return now;
    }
    bool IsCatchingUp() { return Check() < m_catchUpEnd; }
    // For what was received then, and is handled now.
    bool HasWaited(int64_t receivedAt) {
        Check();
        return receivedAt < m_catchUpEnd;
    }

 private:
    static constexpr int64_t CatchUpTime = 1'000'000;

    const int64_t m_longest;
    int64_t m_aliveAt = 0, m_catchUpEnd = 0;
};
