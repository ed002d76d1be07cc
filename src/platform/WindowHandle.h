// Names a window without knowing what it is made of: model code keeps handles of the windows that it reports to, and
// includes no widget header for that.
#pragma once

#include <QtGlobal>
#include <memory>

class CWnd;

using WParam = quintptr;
using LParam = qintptr;
using LResult = qintptr;

// Names a created window for as long as it lives, and answers safely afterwards. May be kept and used by any thread.
class WindowHandle {
 public:
    WindowHandle() = default;
    bool IsWindow() const;
    CWnd* Get() const;  // GUI thread; none when the window is gone
    // Handled before it returns; 0 when the window is gone, also when it goes while another thread waits.
    LResult Send(int message, WParam wParam = 0, LParam lParam = 0) const;
    // Queued in order; dropped when the window is gone by then. `payload` lives until the handler has returned.
    void Post(int message, WParam wParam = 0, LParam lParam = 0, std::shared_ptr<void> payload = {}) const;

    WParam ToParam() const { return m_id; }
    explicit operator bool() const { return IsWindow(); }
    bool operator==(const WindowHandle&) const = default;

 private:
    friend class CWnd;
    explicit WindowHandle(quintptr id) : m_id(id) {}
    quintptr m_id = 0;
};
