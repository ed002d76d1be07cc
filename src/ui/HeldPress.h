// A press that repeats while the finger stays down. It ends by itself as soon as its window can no longer be seen or
// touched, whatever the reason: a press that got stuck would run a gain or a pulser value away. Owned by the control.
#pragma once

#include <QTimer>
#include <functional>

class CWnd;

class HeldPress {
 public:
    // `repeat` is given the number of calls before it, and may disable, hide or destroy the window. `end` follows once,
    // but not when the window is gone.
    HeldPress(CWnd& window, std::function<void(int)> repeat, std::function<void()> end = {});

    // Calls at once, then after `delay` and every `interval` milliseconds. The control may be gone when it returns.
    void Begin(int delay, int interval);
    void End();
    // The touch was taken away, perhaps because the window is being destroyed: ends with the next interval instead of
    // calling, if the window is still there then.
    void Cancel() { m_cancelled = true; }
    bool IsHeld() const { return m_timer.isActive(); }

 private:
    void Tick();

    CWnd& m_window;
    std::function<void(int)> m_repeat;
    std::function<void()> m_end;
    QTimer m_timer;
    int m_calls = 0;
    int m_interval = 0;
    bool m_cancelled = false;
    bool m_wasVisible = false;
    const CWnd* m_activeWindow = nullptr;  // when the press began; only compared
};
