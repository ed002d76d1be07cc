// What the program asks of the machine: load, memory, clock, and whether it runs already.
#pragma once

#include <QString>
#include <cstdint>

class SystemInfo {
 public:
    static int CpuLoadPercent();  // since the previous call; 0 at the first
    static uint64_t FreeMemoryBytes();
    static int64_t CounterMicroseconds();  // steady, arbitrary start; goes on during suspend
};

// Held for the program's whole run; a second start of the same user does not get it.
class SingleInstance {
 public:
    explicit SingleInstance(const QString& name);
    ~SingleInstance();
    SingleInstance(const SingleInstance&) = delete;
    SingleInstance& operator=(const SingleInstance&) = delete;

    bool IsFirst() const { return m_first; }  // false only when another one runs

 private:
    int m_lockFile;
    bool m_first;
};
