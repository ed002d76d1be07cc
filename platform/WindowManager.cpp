#include "platform/WindowManager.h"

#include <QDeadlineTimer>
#include <QWindow>

#include "platform/Keys.h"
#include "platform/WindowTable.h"

namespace {

WindowManager* manager = nullptr;

void EndOfProgram() {
    WindowTable::Instance().Close();
    delete std::exchange(manager, nullptr);
}

void Forget(std::vector<WindowHandle>& list, const WindowHandle& window) {
    std::erase_if(list, [&](const WindowHandle& w) { return w == window || !w.IsWindow(); });
}

constexpr int activationLimit = 1000;  // ms for the system to report a window as active

bool IsFinger(const QMouseEvent& event) {
    return event.pointingDevice() && event.pointingDevice()->type() == QInputDevice::DeviceType::TouchScreen;
}

}  // namespace

WindowManager& WindowManager::Instance() {
    if (!manager) manager = new WindowManager;
    return *manager;
}

void WindowManager::Install() {
    if (parent() || !qApp) return;
    setParent(qApp);
    m_catchUp.setSingleShot(true);
    m_catchUp.callOnTimeout(this, [this] { CatchUp(); });
    qAddPostRoutine(EndOfProgram);
    qApp->installEventFilter(this);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { FocusChanged(now); });
}

CWnd* WindowManager::WindowOf(QWidget* widget) {
    for (; widget; widget = widget->parentWidget()) {
        if (auto* const window = dynamic_cast<CWnd*>(widget)) return window;
        // Lists that drop down belong to their control, other windows stand for themselves.
        if (widget->isWindow() && widget->windowType() != Qt::Popup) return nullptr;
    }
    return nullptr;
}

// --- Activation and focus

bool WindowManager::Contains(const CWnd* outer, const CWnd* inner) {
    for (; inner; inner = inner->m_topLevel ? nullptr : inner->m_owner) {
        if (inner == outer) return true;
    }
    return false;
}

void WindowManager::Activate(CWnd* window) {
    if (!window || !window->IsWindow()) return;
    const WindowHandle handle = window->Handle();
    Raise(window);
    if (window->isVisible() && (QApplication::activeWindow() != window || IsActivating())) {
        m_expected.push_back({handle, QDeadlineTimer(activationLimit)});
        m_catchUp.start(activationLimit + 50);
        window->activateWindow();
    }
    SetActive(window);
    if (m_active != handle || !handle) return;
    QWidget* const inner = window->focusWidget();
    SetFocus(inner ? WindowOf(inner) : window);
}

void WindowManager::SetActive(CWnd* window) {
    const WindowHandle next = window ? window->Handle() : WindowHandle();
    if (next == m_active) return;
    CWnd* const last = m_active.Get();
    m_active = next;
    if (window) {
        Forget(m_history, next);
        m_history.push_back(next);
    }
    if (last) {
        CancelPointer(last);
        CWnd::Watch watch(last);
        last->OnActivate(false);
    }
    // The handler may have activated something else, or closed this window.
    if (m_active != next) return;
    if (CWnd* const now = next.Get()) {
        CWnd::Watch watch(now);
        now->OnActivate(true);
    }
}

bool WindowManager::IsActivating() {
    std::erase_if(m_expected, [](const Expected& e) { return !e.window.IsWindow() || e.until.hasExpired(); });
    return !m_expected.empty();
}

// The system reports late what Activate has told the windows already. Until it has caught up, other windows that it
// names are on the way there.
void WindowManager::SystemActivated(CWnd* window) {
    if (IsActivating()) {
        const auto found = std::find_if(m_expected.begin(), m_expected.end(),
                                        [&](const Expected& e) { return e.window == window->Handle(); });
        if (found != m_expected.end()) m_expected.erase(m_expected.begin(), found + 1);
        return;
    }
    if (!IsBlocked(window)) SetActive(window);
}

// The system refused an activation, or the operator was faster: what it shows as active counts in the end.
void WindowManager::CatchUp() {
    if (IsActivating()) return;
    auto* const window = dynamic_cast<CWnd*>(QApplication::activeWindow());
    if (window && window->IsWindow() && !IsBlocked(window)) SetActive(window);
}

void WindowManager::SystemDeactivated(CWnd* window) {
    if (!IsActivating() && m_active == window->Handle() && QApplication::activeWindow() != window) SetActive(nullptr);
}

void WindowManager::SetFocus(CWnd* window) {
    const WindowHandle next = window ? window->Handle() : WindowHandle();
    if (next == m_focus) return;
    CWnd* const last = m_focus.Get();
    m_focus = next;
    if (last) {
        CWnd::Watch watch(last);
        last->OnFocus(false);
    }
    if (m_focus != next) return;
    if (CWnd* const now = next.Get()) {
        CWnd::Watch watch(now);
        now->OnFocus(true);
    }
}

void WindowManager::FocusChanged(QWidget* now) {
    if (now) {
        CWnd* const window = WindowOf(now);
        // While an activation is on its way, Qt still moves the focus about in the old window.
        if (window && IsActivating() && m_active != window->GetTopWindow()->Handle()) return;
        SetFocus(window);
    } else if (!IsActivating() && !QApplication::activeWindow()) {
        SetFocus(nullptr);
    }
}

void WindowManager::Raise(CWnd* window) {
    if (!window->isVisible()) return;
    static const bool stacks = QGuiApplication::platformName() != QLatin1String("offscreen");
    if (stacks) window->raise();
    for (CWnd* owned : std::vector<CWnd*>(window->m_owned)) Raise(owned);
}

void WindowManager::LayAbove(QWidget& window, const CWnd* below) const {
    if (!below) {
        const auto last =
            std::find_if(m_history.rbegin(), m_history.rend(), [](const auto& w) { return w.IsWindow(); });
        if (last != m_history.rend()) below = last->Get();
        while (below && below->m_owner) below = below->m_owner;
    }
    if (!below || !below->windowHandle()) return;
    window.winId();  // makes the system's window
    window.windowHandle()->setTransientParent(below->windowHandle());
}

void WindowManager::WindowHides(CWnd* window) {
    const WindowHandle handle = window->Handle();
    if (Contains(window, m_focus.Get())) {
        SetFocus(nullptr);
    }
    Forget(m_history, handle);
    std::erase_if(m_expected, [&](const Expected& e) { return e.window == handle; });
    if (m_active == handle) SetActive(nullptr);
}

void WindowManager::ActivateNext(const WindowHandle& owner) {
    if (m_active) return;  // a handler has chosen one
    const auto fits = [this](CWnd* w) { return w && w->isVisible() && !IsBlocked(w); };
    if (fits(owner.Get())) return Activate(owner.Get());
    for (auto window = m_history.rbegin(); window != m_history.rend(); ++window) {
        if (fits(window->Get())) return Activate(window->Get());
    }
}

// --- Modal windows

void WindowManager::PushModal(CWnd* window) {
    CancelPointer(nullptr);
    m_modal.push_back(window->Handle());
    SuspendWait();
}

void WindowManager::PopModal(const WindowHandle& window) {
    const auto found = std::find(m_modal.begin(), m_modal.end(), window);
    if (found == m_modal.end()) return;
    m_modal.erase(found);
    ResumeWait();
}

CWnd* WindowManager::ModalWindow() const {
    for (auto window = m_modal.rbegin(); window != m_modal.rend(); ++window) {
        if (CWnd* const found = window->Get()) return found;
    }
    return nullptr;
}

bool WindowManager::IsBlocked(const CWnd* window) const {
    // Message boxes and file dialogs are Qt's own; they block everything but themselves.
    if (QWidget* const foreign = QApplication::activeModalWidget()) {
        if (!dynamic_cast<CWnd*>(foreign) && !foreign->isAncestorOf(window)) return true;
    }
    const CWnd* const modal = ModalWindow();
    return modal && !modal->IsOrOwns(window);
}

// --- Pointer

void WindowManager::Confine(CWnd* window, const QRect& clientRect) {
    if (!window->IsWindow()) return;
    m_confined = window->Handle();
    m_confine = clientRect;
    GrabSystemPointer(true);
    const QPoint last = m_pointerKnown ? m_pointer : QCursor::pos();
    if (Clamp(last) != last) PlacePointer(window, last);
}

void WindowManager::ReleaseConfine(const CWnd* window) {
    if (!m_confined || m_confined != window->Handle()) return;
    GrabSystemPointer(false);
    m_confined = {};
}

bool WindowManager::IsConfined(const CWnd* window) const {
    return window->IsWindow() && m_confined == window->Handle();
}

void WindowManager::GrabSystemPointer(bool grab) {
    // Elsewhere the pointer can't be held; the coordinates are held in any case.
    if (QGuiApplication::platformName() != QLatin1String("xcb")) return;
    CWnd* const window = m_confined.Get();
    if (!window) return;
    QWindow* const handle = window->GetTopWindow()->windowHandle();
    if (handle && handle->isVisible()) handle->setMouseGrabEnabled(grab);
}

void WindowManager::Capture(CWnd* window) {
    if (!window->IsWindow() || m_capture == window->Handle()) return;
    CWnd* const last = m_capture.Get();
    m_capture = window->Handle();
    if (last) last->OnCaptureLost();
}

void WindowManager::ReleaseCapture(const CWnd* window) {
    if (m_capture == window->Handle()) m_capture = {};
}

void WindowManager::CancelPointer(const CWnd* inside) {
    const auto lies = [inside](const WindowHandle& w) {
        return w.IsWindow() && (!inside || Contains(inside, w.Get()));
    };
    if (lies(m_confined)) ReleaseConfine(m_confined.Get());
    const WindowHandle pressed = lies(m_capture) ? m_capture : lies(m_pressed) ? m_pressed : WindowHandle();
    if (lies(m_capture)) m_capture = {};
    if (lies(m_pressed)) m_pressed = {};
    if (CWnd* const window = pressed.Get()) {
        CWnd::Watch watch(window);
        window->OnCaptureLost();
    }
}

QPoint WindowManager::Clamp(QPoint screenPoint) const {
    const CWnd* const window = m_confined.Get();
    if (!window) return screenPoint;
    const QPoint p = window->ScreenToClient(screenPoint);
    return window->ClientToScreen(QPoint(std::max(m_confine.left(), std::min(p.x(), m_confine.right())),
                                         std::max(m_confine.top(), std::min(p.y(), m_confine.bottom()))));
}

QPoint WindowManager::PointerPos() const {
    // Fingers have a position that the system's pointer does not follow.
    return Clamp(m_pointerKnown ? m_pointer : QCursor::pos());
}

void WindowManager::PlacePointer(CWnd* window, QPoint screenPoint) {
    const QPoint p = Clamp(screenPoint);
    QCursor::setPos(p);
    m_pointer = p;
    m_pointerKnown = true;
    if (!window->IsWindow()) return;
    const QPointF local = window->mapFromGlobal(p);
    const QPointF inTop = window->GetTopWindow()->mapFromGlobal(p);
    QCoreApplication::postEvent(window,
                                new QMouseEvent(QEvent::MouseMove, local, inTop, QPointF(p), Qt::NoButton,
                                                QGuiApplication::mouseButtons(), QGuiApplication::keyboardModifiers()));
}

bool WindowManager::Forward(QWidget* to, const QMouseEvent& event, QPoint screenPoint) {
    QMouseEvent copy(event.type(), to->mapFromGlobal(QPointF(screenPoint)),
                     to->window()->mapFromGlobal(QPointF(screenPoint)), QPointF(screenPoint), event.button(),
                     event.buttons(), event.modifiers(), event.pointingDevice());
    m_forwarding = true;
    QCoreApplication::sendEvent(to, &copy);
    return true;
}

bool WindowManager::FilterMouse(QWidget* receiver, QMouseEvent& event) {
    if (std::exchange(m_forwarding, false)) return false;
    const bool press = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    const bool release = event.type() == QEvent::MouseButtonRelease;
    const bool firstPress = press && event.buttons() == event.button();
    const bool lastRelease = release && event.buttons() == Qt::NoButton;
    const QPoint screenPoint = event.globalPosition().toPoint();
    m_pointer = screenPoint;
    m_pointerKnown = true;

    CWnd* const window = WindowOf(receiver);
    if (!window) return false;
    const bool inner = window != receiver;
    if (!window->IsInputAllowed()) {
        event.accept();
        // A widget inside a control must hear that its button is up again, or it goes on scrolling.
        return !(release && m_innerPress == receiver);
    }

    QWidget* target = receiver;
    QPoint point = screenPoint;
    if (CWnd* const confined = m_confined.Get()) {
        const QPoint clamped = Clamp(screenPoint);
        const bool tapsElsewhere = firstPress && clamped != screenPoint && IsFinger(event);
        const bool dragsElsewhere = !firstPress && m_pressed && !Contains(confined, m_pressed.Get());
        if (!tapsElsewhere && !dragsElsewhere) {
            point = clamped;
            const bool free = firstPress || (event.buttons() == Qt::NoButton && !release);
            if (free || !Contains(confined, window)) {
                QWidget* const child = confined->childAt(confined->mapFromGlobal(point));
                target = child ? child : confined;
            }
            if (clamped != screenPoint && !IsFinger(event)) QCursor::setPos(clamped);
        }
    }
    if (CWnd* const capture = m_capture.Get()) target = capture;

    CWnd* const targetWindow = WindowOf(target);
    if (firstPress) {
        m_pressed = targetWindow ? targetWindow->Handle() : WindowHandle();
        m_innerPress = inner ? receiver : nullptr;
        CWnd* const top = window->GetTopWindow();
        if (m_active != top->Handle() && !top->testAttribute(Qt::WA_ShowWithoutActivating)) {
            const QPointer<QWidget> guard(target);
            Activate(top);
            if (!guard) return true;
        }
    }
    if (lastRelease) {
        m_pressed = {};
        m_innerPress = nullptr;
        m_capture = {};
    }
    if (target == receiver && point == screenPoint) return false;
    event.accept();
    return Forward(target, event, point);
}

// --- Keys

// A held key goes up and down again in the same moment. Qt sees that only when both events are there already.
bool WindowManager::IsRepeated(const QKeyEvent& event) {
    if (event.type() == QEvent::KeyRelease) {
        m_releasedKey = event.key();
        m_released = event.timestamp();
        return event.isAutoRepeat();
    }
    const bool atOnce = event.timestamp() != 0 && event.timestamp() == m_released && event.key() == m_releasedKey;
    return event.isAutoRepeat() || atOnce;
}

bool WindowManager::FilterKey(QWidget* receiver, QKeyEvent& event) {
    if (std::find(m_keys.begin(), m_keys.end(), &event) != m_keys.end()) return false;
    m_keys.push_back(&event);
    const QPointer<QWidget> guard(receiver);
    const UiHost::Key key{VirtualKeyOf(event), event.type() == QEvent::KeyPress, IsRepeated(event)};
    const bool forPopup = std::exchange(m_popupKey, false) || QApplication::activePopupWidget();
    if (!(m_keyFilter && key.code != 0 && !forPopup && m_keyFilter(key)) && guard) {
        // A disabled control does not keep its dialog from hearing Escape.
        QWidget* target = receiver;
        if (CWnd* window = WindowOf(receiver)) {
            CWnd* lowest = window;
            for (CWnd* w = window; w; w = w->m_topLevel ? nullptr : w->m_owner) {
                if (!w->m_enabled) lowest = w->m_topLevel ? nullptr : w->m_owner;
            }
            if (lowest && IsBlocked(lowest)) lowest = nullptr;
            if (lowest != window) target = lowest;
        }
        if (target) QCoreApplication::sendEvent(target, &event);
    }
    std::erase(m_keys, &event);
    event.accept();
    return true;
}

bool WindowManager::eventFilter(QObject* receiver, QEvent* event) {
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
            return receiver->isWidgetType() &&
                   FilterMouse(static_cast<QWidget*>(receiver), static_cast<QMouseEvent&>(*event));
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            return receiver->isWidgetType() &&
                   FilterKey(static_cast<QWidget*>(receiver), static_cast<QKeyEvent&>(*event));
        case QEvent::ShortcutOverride:
            // Comes before the press. An open list takes its key here already, and may be closed at the press.
            m_popupKey = QApplication::activePopupWidget() || (m_popupKey && receiver->isWidgetType());
            return false;
        case QEvent::Leave:
            if (const auto* const window = dynamic_cast<CWnd*>(receiver); window && window->m_topLevel) {
                m_pointerKnown = false;
            }
            return false;
        case QEvent::Wheel:
        case QEvent::TouchBegin:
        case QEvent::TouchUpdate:
        case QEvent::ContextMenu:
        case QEvent::TabletPress:
        case QEvent::NativeGesture:
        case QEvent::InputMethod: {
            if (!receiver->isWidgetType()) return false;
            const CWnd* const window = WindowOf(static_cast<QWidget*>(receiver));
            if (!window || window->IsInputAllowed()) return false;
            event->accept();
            return true;
        }
        default:
            return false;
    }
}

// --- Wait cursor

void WindowManager::SetWait(bool on) {
    m_wait = on;
    ShowWait();
}

void WindowManager::SuspendWait() {
    ++m_waitSuspended;
    ShowWait();
}

void WindowManager::ResumeWait() {
    --m_waitSuspended;
    ShowWait();
}

void WindowManager::ShowWait() {
    const bool show = m_wait && m_waitSuspended == 0;
    if (show == m_waitShown) return;
    m_waitShown = show;
    if (show) {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    } else {
        QGuiApplication::restoreOverrideCursor();
    }
}
