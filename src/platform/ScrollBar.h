// A scroll bar that asks instead of moving: the user's actions arrive at the parent's OnScroll with a wanted position,
// and the bar stays where it is until the parent calls SetPosition.
#pragma once

#include "platform/QtControl.h"

class QScrollBar;

class CScrollBar : public CQtControl {
 public:
    explicit CScrollBar(bool vertical = true);

    void SetVertical(bool vertical);
    bool IsVertical() const;
    // `maximum` is the last unit of the content, `page` how many are seen at once: the last position is
    // maximum - page + 1.
    void SetRange(int minimum, int maximum, int page);
    void SetPosition(int position);  // clamped, silent
    int GetPosition() const;
    int GetLastPosition() const;

 protected:
    bool eventFilter(QObject* object, QEvent* event) override;

 private:
    void Triggered(int action);
    void Notify(ScrollCode code, int position);

    QScrollBar* m_bar;
    bool m_dragged = false;  // the thumb was moved since it was taken
};
