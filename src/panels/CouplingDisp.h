// The small field that shows whether a side's probe is coupled. Scan tiles and B-scan views own one each and hand it
// the result of every check; when coupling gets lost, the instrument raises its alarm.
#pragma once

#include <optional>

#include "platform/Window.h"

class ScanSetup;

class CCTL_CouplingDisp : public CWnd {
 public:
    // Without a set-up, and for stored data, there is no alarm.
    void ShowState(bool coupled, const ScanSetup* setup);
    void ShowStored(std::optional<bool> coupled);  // none: nobody knows

 protected:
    void OnPaint(QPainter& painter) override;

 private:
    enum class State { Unknown, Coupled, Lost } m_state = State::Unknown;
};
