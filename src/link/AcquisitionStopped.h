// Stops a running acquisition for a scope and starts it again as it was, with the trigger box and the conventional
// channels. Held while a live screen sends new beams or edits its palette.
#pragma once

#include <optional>

#include "link/DeviceCommands.h"

class InstrumentSession;

class AcquisitionStopped {
 public:
    explicit AcquisitionStopped(InstrumentSession& session);
    ~AcquisitionStopped();
    AcquisitionStopped(const AcquisitionStopped&) = delete;
    AcquisitionStopped& operator=(const AcquisitionStopped&) = delete;

 private:
    InstrumentSession& m_session;
    Acquisition m_acquisition;
    std::optional<int> m_convFlags;  // of conventional channels that share the queue with the beams
};
