// Faults that the simulated instrument shows on purpose, each by name, from a chosen data frame on and for a chosen
// number of frames: "NAME[:ARGUMENT][:after=K][:for=M]". Part of the settings.
#pragma once

#include <QString>
#include <optional>
#include <utility>
#include <vector>

namespace sim {

class FaultList {
 public:
    bool Add(const QString& spec);
    void Clear() { m_faults.clear(); }

    // The fault's argument while it is active, else nothing.
    std::optional<QString> Find(const char* name) const;
    // The same, and uses up one of the frames that the fault lasts.
    std::optional<QString> Take(const char* name);

    // Whether any has been switched on since the last call, or still is.
    bool TakeWasAny() { return std::exchange(m_wasAny, !m_faults.empty()); }

    // Called once for each data frame that is due.
    void CountFrame() { ++m_frame; }

 private:
    struct Fault {
        QString name;
        QString argument;
        int firstFrame;
        int left;  // -1: lasts until it is cleared
    };

    std::vector<Fault> m_faults;
    bool m_wasAny = false;
    int m_frame = 0;
};

}  // namespace sim
