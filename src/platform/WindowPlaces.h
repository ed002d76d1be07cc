// Keeps Qt's idea of where a window lies true. A window that is moved or sized just before it appears gets a report of
// that, and Qt then asks the X server for its place. A window manager may at that moment have taken it into a frame
// that still lies at 0,0, and owes no further report. So when a frameless window comes into sight and Qt has it
// elsewhere than the program put it, its place is asked for again.
// When the screen changes its size, windows that filled it fill it again, and the others move into it.
// `UiHost::Start` makes it; the application owns it.
#pragma once

#include <QObject>
#include <QRect>

class QScreen;

class WindowPlaces : public QObject {
 public:
    explicit WindowPlaces(QObject* application);

 protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
    void Follow(QScreen* screen);
    void MoveIn();

    QRect m_screen;  // that windows may fill
};
