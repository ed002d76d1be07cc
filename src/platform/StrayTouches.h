// While a finger rests on one window, Qt may give the touch of a second finger on another window to the first one, and
// drops it when a dialog blocks that: with a thumb on the screen no number pad and no message box would answer. This
// takes such touches from the X server before Qt sees them and posts them to their own window, where Fingers gets them.
// All other touches stay with Qt. UiHost installs one.
#pragma once

#include <QAbstractNativeEventFilter>
#include <QPointer>
#include <QPointingDevice>
#include <QWindow>
#include <cstdint>
#include <vector>

// The beginning of a touch event of the X Input Extension 2.2, as xcb hands it over.
struct XTouchEvent {
    static constexpr uint8_t GenericEvent = 35;
    enum Kind : uint16_t { Begin = 18, Update, End };

    uint8_t type = GenericEvent, extension = 0;
    uint16_t sequence = 0;
    uint32_t length = 0;
    uint16_t kind = Begin, device = 0;
    uint32_t time = 0, id = 0, root = 0, window = 0, child = 0, fullSequence = 0;
    int32_t screenX = 0, screenY = 0, x = 0, y = 0;  // in 1/65536 of a pixel; the last two in the window
};

class StrayTouches : public QObject, public QAbstractNativeEventFilter {
 public:
    explicit StrayTouches(QObject* parent);
    bool nativeEventFilter(const QByteArray& system, void* message, qintptr* result) override;

 private:
    struct Touch {
        uint16_t device;
        uint32_t id;
        QPointer<QWindow> window;
        bool isStray;
        bool isEcho;  // the server reports a touch for the screen and again for the pointer that it moves
    };
    void Begin(const XTouchEvent& event);
    void Post(const XTouchEvent& event, QWindow& window) const;

    QPointingDevice m_device;
    std::vector<Touch> m_touches;  // that are on the glass
};
