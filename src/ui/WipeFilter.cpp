#include "ui/WipeFilter.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QScroller>

namespace {

constexpr int TapReach = 12;  // pixels that a finger may slip and still tap
const QString FilterName = QStringLiteral("wipe filter");

class WipeFilter : public QObject {
 public:
    explicit WipeFilter(QWidget& viewport) : QObject(&viewport), m_viewport(viewport) {
        setObjectName(FilterName);
        viewport.installEventFilter(this);
        m_clock.start();
    }

 protected:
    bool eventFilter(QObject*, QEvent* event) override {
        if (m_replaying) return false;
        switch (event->type()) {
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonDblClick:
                return Press(static_cast<QMouseEvent&>(*event));
            case QEvent::MouseMove:
                return Move(static_cast<QMouseEvent&>(*event));
            case QEvent::MouseButtonRelease:
                return Release(static_cast<QMouseEvent&>(*event));
            default:
                return false;
        }
    }

 private:
    struct Touch {
        QPointF start;
        quint64 time;
        QEvent::Type type;  // how the list is to hear of it
        bool stopsGlide;
        std::optional<QPointF> wipedTo = {};  // none: it may still be a tap
    };

    bool Press(const QMouseEvent& event) {
        if (event.button() != Qt::LeftButton) return false;
        m_viewport.window()->setAttribute(Qt::WA_KeyboardFocusChange, false);  // as for a touched button
        m_viewport.parentWidget()->update();
        const bool gliding = m_scroller && m_scroller->state() == QScroller::Scrolling;
        if (m_scroller) m_scroller->stop();
        // After a wipe a quick tap is the first one, whatever the system counts.
        const bool second = std::exchange(m_tapped, false) && event.type() == QEvent::MouseButtonDblClick;
        m_touch = Touch{event.position(), event.timestamp(),
                        second ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, gliding};
        return true;
    }

    bool Move(const QMouseEvent& event) {
        if (!(event.buttons() & Qt::LeftButton)) m_touch.reset();
        if (!m_touch) return false;
        if (!m_touch->wipedTo) {
            if (IsNear(event.position())) return true;
            Scroll(QScroller::InputPress, m_touch->start);
        }
        m_touch->wipedTo = event.position();
        Scroll(QScroller::InputMove, event.position());
        return true;
    }

    bool Release(const QMouseEvent& event) {
        if (!m_touch || event.button() != Qt::LeftButton) return false;
        // A press that is taken away ends outside of the list, wherever the finger is.
        const bool inside = m_viewport.rect().contains(event.position().toPoint());
        m_tapped = inside && !m_touch->wipedTo && !m_touch->stopsGlide && IsNear(event.position());
        const Touch touch = *std::exchange(m_touch, std::nullopt);
        if (touch.wipedTo) Scroll(QScroller::InputRelease, *touch.wipedTo);
        if (m_tapped) Replay(touch);
        return true;
    }

    bool IsNear(QPointF point) const { return QLineF(m_touch->start, point).length() <= TapReach; }

    void Scroll(QScroller::Input input, QPointF point) {
        if (!m_scroller) {
            m_scroller = QScroller::scroller(&m_viewport);
            QScrollerProperties properties = m_scroller->scrollerProperties();
            properties.setScrollMetric(QScrollerProperties::DragStartDistance, 0.0);  // TapReach has decided
            properties.setScrollMetric(QScrollerProperties::AxisLockThreshold, 0.5);
            properties.setScrollMetric(QScrollerProperties::DecelerationFactor, 0.4);
            for (const auto edge :
                 {QScrollerProperties::HorizontalOvershootPolicy, QScrollerProperties::VerticalOvershootPolicy})
                properties.setScrollMetric(edge, QVariant::fromValue(QScrollerProperties::OvershootAlwaysOff));
            m_scroller->setScrollerProperties(properties);
        }
        m_scroller->handleInput(input, point, m_clock.elapsed());
    }

    // Whoever hears of the tap may delete the list, and this filter with it.
    void Replay(const Touch& touch) {
        const QPointer<WipeFilter> self(this);
        for (const QEvent::Type type : {touch.type, QEvent::MouseButtonRelease}) {
            const Qt::MouseButtons down = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
            QMouseEvent event(type, touch.start, m_viewport.mapToGlobal(touch.start), Qt::LeftButton, down, {});
            event.setTimestamp(touch.time);  // Qt counts the time to a second tap from the last press that was made
            m_replaying = true;
            QApplication::sendEvent(&m_viewport, &event);
            if (!self) return;
            m_replaying = false;
        }
    }

    QWidget& m_viewport;
    QScroller* m_scroller = nullptr;  // made at the first wipe; goes with the viewport
    QElapsedTimer m_clock;
    std::optional<Touch> m_touch;
    bool m_tapped = false;  // the last touch was a tap
    bool m_replaying = false;
};

}  // namespace

void FollowWipes(QAbstractItemView& view) {
    QWidget& viewport = *view.viewport();
    if (!viewport.findChild<QObject*>(FilterName, Qt::FindDirectChildrenOnly)) new WipeFilter(viewport);
}
