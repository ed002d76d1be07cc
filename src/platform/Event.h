// A manual-reset event between threads: stays set until somebody resets it.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

class Event {
 public:
    void Set() {
        {
            std::lock_guard lock(m_mutex);
            m_set = true;
        }
        m_changed.notify_all();
    }
    void Reset() {
        std::lock_guard lock(m_mutex);
        m_set = false;
    }
    bool IsSet() const {
        std::lock_guard lock(m_mutex);
        return m_set;
    }
    bool Wait(std::chrono::milliseconds limit) const {  // false: not set within the limit
        std::unique_lock lock(m_mutex);
        return m_changed.wait_for(lock, limit, [this] { return m_set; });
    }

 private:
    mutable std::mutex m_mutex;
    mutable std::condition_variable m_changed;
    bool m_set = false;
};
