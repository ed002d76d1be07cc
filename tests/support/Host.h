// A window that owns controls under test, touches them and writes down what they tell it.
#pragma once

#include <QTest>

#include "platform/Window.h"

struct Told {
    int message;
    WParam wParam;
    LParam lParam;
    bool operator==(const Told&) const = default;
};

class Host : public CWnd {
 public:
    explicit Host(QSize size = {800, 600}) {
        Create("Host", WndTopLevel | WndFrameless | WndVisible, QRect(QPoint(0, 0), size), nullptr);
    }
    ~Host() override { DestroyWindow(); }

    std::vector<int> commands;  // clicks only
    std::vector<Told> messages;
    std::function<void()> onCommand;

    static void Touch(CWnd& window, QPoint point) { QTest::mouseClick(&window, Qt::LeftButton, {}, point); }
    static void Touch(CWnd& window) { Touch(window, window.ClientRect().center()); }

 protected:
    void OnCommand(int id, int code, CWnd*) override {
        if (code != ControlClicked) return;
        commands.push_back(id);
        if (onCommand) onCommand();
    }
    LResult OnMessage(int message, WParam wParam, LParam lParam) override {
        messages.push_back({message, wParam, lParam});
        return 0;
    }
};
