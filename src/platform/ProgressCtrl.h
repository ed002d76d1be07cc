// A bar that shows how far work has come.
#pragma once

#include "platform/Window.h"

class CProgressCtrl : public CWnd {
 public:
    void SetRange(int minimum, int maximum);
    void SetPosition(int position);  // clamped
    int GetPosition() const { return m_position; }

 protected:
    void OnPaint(QPainter& painter) override;

 private:
    int m_minimum = 0, m_maximum = 100, m_position = 0;
};
