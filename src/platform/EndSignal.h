// Hears that the system wants the program to end (SIGTERM, and the SIGHUP that follows it when a session closes), and
// tells it from the event loop. The application object owns the only one.
#pragma once

#include <QSocketNotifier>
#include <csignal>
#include <functional>

class EndSignal {
 public:
    explicit EndSignal(std::function<void()> onEnd);
    ~EndSignal();

 private:
    QSocketNotifier m_notifier{QSocketNotifier::Read};
    struct sigaction m_terminateBefore {};
    struct sigaction m_hangUpBefore {};
};
