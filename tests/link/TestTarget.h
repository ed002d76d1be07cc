// A window that shows live data, as far as the link can tell: it keeps what it gets and does what a test wants.
#pragma once

#include <functional>
#include <vector>

#include "platform/Window.h"

class TestTarget : public CWnd {
 public:
    struct Message {
        int message;
        WParam wParam;
        LParam lParam;
    };

    TestTarget() { Create({}, WndTopLevel, QRect(0, 0, 10, 10), nullptr); }

    int Count(int message) const {
        return int(
            std::count_if(received.begin(), received.end(), [=](const Message& m) { return m.message == message; }));
    }

    std::vector<Message> received;
    std::function<void(const Message&)> onMessage;

 protected:
    LResult OnMessage(int message, WParam wParam, LParam lParam) override {
        received.push_back({message, wParam, lParam});
        if (onMessage) onMessage(received.back());
        return 0;
    }
};
