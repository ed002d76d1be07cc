// The table of live windows and the one queue of messages between them. Used by the window layer alone; everybody else
// holds a WindowHandle.
#pragma once

#include <QBasicTimer>
#include <QObject>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "platform/WindowHandle.h"

class WindowTable final : public QObject {
 public:
    static WindowTable& Instance();

    quintptr Add(CWnd* window);
    // From now on other threads find the window gone; their waiting calls are answered at once, so that the window's
    // OnDestroy may wait for those threads.
    void StartClosing(quintptr id);
    void Remove(quintptr id);
    CWnd* Find(quintptr id) const;  // GUI thread
    bool IsLive(quintptr id) const;
    std::vector<CWnd*> AllWindows() const;

    LResult Send(quintptr id, int message, WParam wParam, LParam lParam);
    void Post(quintptr id, int message, WParam wParam, LParam lParam, std::shared_ptr<void> payload);

    // Keeps posted messages back while something has to be painted in the middle of other work.
    class Hold {
     public:
        Hold() { ++Instance().m_holds; }
        ~Hold();
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
    };
    bool IsHeld() const { return m_holds > 0; }

    // Objects that are to be deleted when none of their code is on the stack any more.
    void Bury(CWnd* window);
    void Forget(CWnd* window);
    void Wake();
    // At the end of the program: nothing is delivered any more, waiting threads are let go.
    void Close();

    bool event(QEvent* event) override;

 private:
    enum class CallState { Waiting, Running, Done };
    struct Call {
        CallState state = CallState::Waiting;
        LResult result = 0;
    };
    struct Message {
        quintptr id;
        int number;
        WParam wParam;
        LParam lParam;
        std::shared_ptr<void> payload;
        std::shared_ptr<Call> call;  // a thread waits for the answer
    };
    struct Entry {
        CWnd* window;
        bool closing = false;
    };

    WindowTable() = default;
    void Push(Message message);  // with the mutex held
    bool Pop(Message& message);
    void Finish(const std::shared_ptr<Call>& call, LResult result);
    void Drain();
    void DeleteBuried();

    mutable std::mutex m_mutex;  // guards everything up to m_open; never held while a window's code runs
    std::condition_variable m_answered;
    std::unordered_map<quintptr, Entry> m_windows;
    std::deque<Message> m_queue;
    quintptr m_nextId = 0x10000;
    bool m_woken = false;
    bool m_open = true;

    // GUI thread only
    QBasicTimer m_more;
    int m_holds = 0;
    std::vector<CWnd*> m_buried;
};
