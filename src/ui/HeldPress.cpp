#include "ui/HeldPress.h"

#include <QPointer>

#include "platform/UiHost.h"

namespace {

// The wait begins when the work is done: else a slow step would be repeated before the finger's release is read.
template <class Step>
void StepThenWait(QTimer& timer, const Step& step) {
    const QPointer<QTimer> alive(&timer);
    step();
    if (alive && alive->isActive()) alive->start();
}

}  // namespace

HeldPress::HeldPress(CWnd& window, std::function<void(int)> repeat, std::function<void()> end)
    : m_window(window), m_repeat(std::move(repeat)), m_end(std::move(end)) {
    m_timer.setTimerType(Qt::PreciseTimer);
    QObject::connect(&m_timer, &QTimer::timeout, [this] { Tick(); });
}

void HeldPress::Begin(int delay, int interval) {
    m_calls = 0;
    m_cancelled = false;
    m_interval = interval;
    m_wasVisible = m_window.isVisible();
    m_activeWindow = UiHost::ActiveWindow();
    m_timer.start(delay);
    StepThenWait(m_timer, [this] { m_repeat(m_calls++); });
}

void HeldPress::End() {
    if (!IsHeld()) return;
    m_timer.stop();
    if (m_end && m_window.IsWindow()) m_end();
}

void HeldPress::Tick() {
    const bool reachable = m_window.IsWindow() && m_window.IsEnabledSelf() && m_window.IsInputAllowed();
    const bool hidden = !m_window.IsShownSelf() || (m_wasVisible && !m_window.isVisible());
    if (m_cancelled || !reachable || hidden || m_activeWindow != UiHost::ActiveWindow()) return End();
    if (m_calls == 1) m_timer.setInterval(m_interval);
    StepThenWait(m_timer, [this] { m_repeat(m_calls++); });
}
