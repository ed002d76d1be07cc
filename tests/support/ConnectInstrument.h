// Does what the connect screen does, without a screen. For tests and trial programs from link upwards that want live
// data.
#pragma once

#include <QtCore/qtestsupport_core.h>

#include "base/Messages.h"
#include "link/InstrumentFinder.h"
#include "link/InstrumentSession.h"
#include "platform/Window.h"
#include "tests/support/SearchPort.h"

// The first that answers the search.
inline std::optional<InstrumentEntry> FindFirstInstrument() {
    const SearchPort port;
    InstrumentFinder finder({.targets = InstrumentFinder::ReadTargets()}, [] {});
    if (!finder.Open() || !QTest::qWaitFor([&] { return !finder.GetEntries().empty(); }, 20000)) return std::nullopt;
    return finder.GetEntries().front();
}

// Connects to the first instrument that answers the search. Afterwards there is no data target; beams can be uploaded.
// False: none was found, or it didn't agree.
inline bool ConnectFirstInstrument(InstrumentSession& session) {
    class Waiting : public CWnd, public CLinkScreen {
     public:
        explicit Waiting(InstrumentSession& session) : m_session(session) {
            Create({}, WndTopLevel, QRect(0, 0, 10, 10), nullptr);
        }
        void OnLinkState(bool up) override {
            if (up)
                m_session.RequestInstrumentMode(InstrumentMode::Live);
            else
                agreed = false;
        }
        std::optional<bool> agreed;

     protected:
        LResult OnMessage(int message, WParam, LParam) override {
            if (message == WMU_DEVICE_STOPPED) agreed = true;
            return 0;
        }

     private:
        InstrumentSession& m_session;
    };
    constexpr int PatienceMs = 20000;

    const std::optional<InstrumentEntry> instrument = FindFirstInstrument();
    if (!instrument) return false;

    const auto waiting = MakeWindow<Waiting>(session);
    session.SetDataTargetWindow(waiting->Handle());
    session.SetLinkScreen(waiting.get());
    session.ChooseInstrument(*instrument);
    session.ConnectInstrument(instrument->address);
    const bool connected = QTest::qWaitFor([&] { return waiting->agreed.has_value(); }, PatienceMs) && *waiting->agreed;
    session.SetLinkScreen(nullptr);
    session.SetDataTargetWindow({});
    if (connected) session.GetHub().StartDelivery();
    return connected;
}
