// Measures the time between two moments, in whole milliseconds: the trigger box times its events with it.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/SystemInfo.h"

class Stopwatch {
 public:
    void Start() {
        m_start = SystemInfo::CounterMicroseconds();
        m_sample.reset();
    }
    void Sample() {  // before Start: nothing
        if (m_start) m_sample = SystemInfo::CounterMicroseconds();
    }

 private:
    std::optional<int64_t> m_start;
    std::optional<int64_t> m_sample;
};
