// Base of the controls that draw themselves: keeps their picture until something changed, and runs presses that repeat
// while the finger stays down. Such a press ends by itself whenever its window can no longer be seen or touched: a
// press that got stuck would run a gain or a pulser value away.
#pragma once

#include <QPixmap>

#include "platform/Window.h"

class CCtlT_Base : public CWnd {
 protected:
    virtual void Draw(QPainter& painter) = 0;  // the whole client area, on a transparent picture
    void Redraw();                             // the picture is no longer true

    // `OnHeld` follows at once, then after `delay` and every `interval` milliseconds. It may destroy the window:
    // nothing may be done with the control after a call of BeginHeld.
    void BeginHeld(int delay, int interval);
    void EndHeld();
    bool IsHeld() const { return m_held; }
    virtual void OnHeld(int /*calls before this one*/) {}
    virtual void OnHeldEnd() {}  // not when the window was destroyed

    void OnPaint(QPainter& painter) override;
    void OnSize(int, int) override { Redraw(); }
    void OnEnable(bool enabled) override;
    void OnSetText() override { Redraw(); }
    void OnShow(bool shown) override;
    void OnTimer(int id) override;
    void OnCaptureLost() override { EndHeld(); }
    void OnDestroy() override;

 private:
    QPixmap m_picture;
    bool m_stale = true;
    bool m_held = false;
    bool m_heldVisibly = false;
    int m_heldCalls = 0;
    int m_heldInterval = 0;
    CWnd* m_heldWindow = nullptr;  // the active window when the press began; only compared
};
