// What the program asks of the machine: load, memory, clock, and whether it runs already.
#pragma once

#include <QString>
#include <cstdint>
#include <memory>

class QLockFile;

class SystemInfo {
 public:
    static int CpuLoadPercent();  // since the previous call; 0 at the first
    static uint64_t FreeMemoryBytes();
    static int64_t CounterMicroseconds();  // steady, arbitrary start
};

// Held for the program's whole run; a second start of the same user does not get it.
class SingleInstance {
 public:
    explicit SingleInstance(const QString& name);
    ~SingleInstance();
    bool IsFirst() const { return m_first; }
    bool IsRunning() const;  // another one is; else the private temporary folder can't be used

 private:
    std::unique_ptr<QLockFile> m_lock;
    bool m_first = false;
};
