// How much memory a benchmark holds at this moment.
#pragma once

#include <malloc.h>
#include <unistd.h>

#include <fstream>
#include <string>

// What was allocated and not yet freed.
inline double TakenMegabytes() {
    const struct mallinfo2 heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1e6;
}

// What the system sees: also the libraries, and the gaps in the heap.
inline double ResidentMegabytes() {
    double total = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

// How far the resident memory has risen at its highest, since this was made.
class MemoryPeak {
 public:
    MemoryPeak() {
        malloc_trim(0);  // else what was freed before is used again, unseen
        std::ofstream("/proc/self/clear_refs") << "5";
        m_before = ResidentMegabytes();
    }
    double GetMegabytes() const {
        std::ifstream status("/proc/self/status");
        for (std::string word; status >> word && word != "VmHWM:";) {
        }
        double kibibytes = 0;
        status >> kibibytes;
        return kibibytes * 1024 / 1e6 - m_before;
    }

 private:
    double m_before = 0;
};
