// The scroll bar of the collection and of the pulse-echo window, which own one each. It keeps the scroll position, in
// lines, and shows itself only while there are more of them than fit.
#pragma once

#include "ui/CScrollBar.h"

class CStripScrollBar : public CCScrollBar {
 public:
    static constexpr int Thickness = 30;

    CStripScrollBar(int lineStep, int pageStep) : m_lineStep(lineStep), m_pageStep(pageStep) {}

    void SetContent(int lines, int page);
    int GetFirst() const { return m_first; }
    bool ScrollTo(int first);                  // as far as it goes; false: nothing moved
    bool Obey(ScrollCode code, int position);  // what it has asked its parent for

    // The way to scroll while something is dragged near an end of what is shown, from `start` to `end` in pixels.
    static int GetDragStep(int pointer, int start, int end);
    static constexpr int DragInterval = 50;  // ms

 private:
    int m_lineStep, m_pageStep;
    int m_first = 0, m_mostFirst = 0;
};
