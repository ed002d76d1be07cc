#include "platform/WindowTable.h"

#include <QCoreApplication>
#include <QThread>

#include "platform/Window.h"

namespace {

const auto WakeEvent = static_cast<QEvent::Type>(QEvent::registerEventType());

bool OnGuiThread() {
    return QCoreApplication::instance() && QThread::currentThread() == QCoreApplication::instance()->thread();
}

// Messages are handled in bundles of this length, so that a flood of them leaves room for painting and input.
constexpr int BundleMilliseconds = 8;

}  // namespace

WindowTable& WindowTable::Instance() {
    // Never deleted: other threads may still ask at the very end of the program.
    static WindowTable* const table = new WindowTable;
    return *table;
}

quintptr WindowTable::Add(CWnd* window) {
    std::lock_guard lock(m_mutex);
    m_open = true;
    m_windows.emplace(++m_nextId, Entry{window});
    return m_nextId;
}

void WindowTable::StartClosing(quintptr id) {
    std::lock_guard lock(m_mutex);
    if (const auto found = m_windows.find(id); found != m_windows.end()) found->second.closing = true;
    for (Message& message : m_queue) {
        if (message.id == id && message.call) {
            message.call->state = CallState::Done;
            message.call.reset();
            message.id = 0;
        }
    }
    m_answered.notify_all();
}

void WindowTable::Remove(quintptr id) {
    std::lock_guard lock(m_mutex);
    m_windows.erase(id);
}

CWnd* WindowTable::Find(quintptr id) const {
    std::lock_guard lock(m_mutex);
    const auto found = m_windows.find(id);
    return found == m_windows.end() ? nullptr : found->second.window;
}

bool WindowTable::IsLive(quintptr id) const {
    std::lock_guard lock(m_mutex);
    const auto found = m_windows.find(id);
    return found != m_windows.end() && (!found->second.closing || OnGuiThread());
}

std::vector<CWnd*> WindowTable::AllWindows() const {
    std::lock_guard lock(m_mutex);
    std::vector<std::pair<quintptr, CWnd*>> sorted;
    for (const auto& [id, entry] : m_windows) sorted.emplace_back(id, entry.window);
    std::sort(sorted.begin(), sorted.end());
    std::vector<CWnd*> windows;
    for (const auto& [id, window] : sorted) windows.push_back(window);
    return windows;
}

LResult WindowTable::Send(quintptr id, int message, WParam wParam, LParam lParam) {
    if (OnGuiThread()) {
        CWnd* const window = Find(id);
        return window ? window->Dispatch(message, wParam, lParam) : 0;
    }
    std::unique_lock lock(m_mutex);
    const auto found = m_windows.find(id);
    if (!m_open || found == m_windows.end() || found->second.closing) return 0;
    const auto call = std::make_shared<Call>();
    Push({id, message, wParam, lParam, {}, call});
    m_answered.wait(lock, [&] { return call->state == CallState::Done; });
    return call->result;
}

void WindowTable::Post(quintptr id, int message, WParam wParam, LParam lParam, std::shared_ptr<void> payload) {
    std::lock_guard lock(m_mutex);
    if (m_open && m_windows.contains(id)) Push({id, message, wParam, lParam, std::move(payload), {}});
}

void WindowTable::Push(Message message) {
    m_queue.push_back(std::move(message));
    if (m_woken) return;
    m_woken = true;
    QCoreApplication::postEvent(this, new QEvent(WakeEvent));
}

bool WindowTable::Pop(Message& message) {
    std::lock_guard lock(m_mutex);
    if (m_queue.empty()) return false;
    message = std::move(m_queue.front());
    m_queue.pop_front();
    if (message.call) message.call->state = CallState::Running;
    // The handler may run a modal loop, in which the rest has to arrive.
    if (!m_queue.empty() && !m_more.isActive()) m_more.start(0, this);
    return true;
}

void WindowTable::Finish(const std::shared_ptr<Call>& call, LResult result) {
    std::lock_guard lock(m_mutex);
    call->result = result;
    call->state = CallState::Done;
    m_answered.notify_all();
}

void WindowTable::Drain() {
    QElapsedTimer clock;
    clock.start();
    Message message;
    while (!IsHeld() && Pop(message)) {
        CWnd* const window = Find(message.id);
        const LResult result = window ? window->Dispatch(message.number, message.wParam, message.lParam) : 0;
        if (message.call) Finish(message.call, result);
        message = {};
        if (clock.hasExpired(BundleMilliseconds)) break;
    }
    DeleteBuried();
}

bool WindowTable::event(QEvent* event) {
    if (event->type() == WakeEvent) {
        {
            std::lock_guard lock(m_mutex);
            m_woken = false;
        }
        Drain();
        return true;
    }
    if (event->type() == QEvent::Timer) {
        m_more.stop();  // a running timer would not fire again inside a nested loop
        Drain();
        return true;
    }
    return QObject::event(event);
}

WindowTable::Hold::~Hold() {
    if (--Instance().m_holds == 0) Instance().Wake();
}

void WindowTable::Wake() {
    std::lock_guard lock(m_mutex);
    if (m_woken) return;
    m_woken = true;
    QCoreApplication::postEvent(this, new QEvent(WakeEvent));
}

void WindowTable::Bury(CWnd* window) {
    if (std::find(m_buried.begin(), m_buried.end(), window) == m_buried.end()) m_buried.push_back(window);
    Wake();
}

void WindowTable::Forget(CWnd* window) {
    std::erase(m_buried, window);
}

void WindowTable::DeleteBuried() {
    if (m_buried.empty() || IsHeld()) return;
    // A destructor may bury or delete others: look again from the start after each one.
    for (;;) {
        const auto found = std::find_if(m_buried.begin(), m_buried.end(), [](CWnd* w) { return w->MayDelete(); });
        if (found == m_buried.end()) return;
        CWnd* const window = *found;
        m_buried.erase(found);
        delete window;
    }
}

void WindowTable::Close() {
    {
        std::lock_guard lock(m_mutex);
        m_open = false;
        for (Message& message : m_queue)
            if (message.call) message.call->state = CallState::Done;
        m_answered.notify_all();
        m_woken = false;
    }
    std::deque<Message> dropped;  // payloads are released outside of the lock
    {
        std::lock_guard lock(m_mutex);
        dropped.swap(m_queue);
    }
    m_more.stop();
    QCoreApplication::removePostedEvents(this);
    while (!m_buried.empty()) {
        CWnd* const window = m_buried.back();
        m_buried.pop_back();
        delete window;
    }
}

bool WindowHandle::IsWindow() const {
    return m_id != 0 && WindowTable::Instance().IsLive(m_id);
}

CWnd* WindowHandle::Get() const {
    return m_id != 0 ? WindowTable::Instance().Find(m_id) : nullptr;
}

LResult WindowHandle::Send(int message, WParam wParam, LParam lParam) const {
    return m_id != 0 ? WindowTable::Instance().Send(m_id, message, wParam, lParam) : 0;
}

void WindowHandle::Post(int message, WParam wParam, LParam lParam, std::shared_ptr<void> payload) const {
    if (m_id != 0) WindowTable::Instance().Post(m_id, message, wParam, lParam, std::move(payload));
}
