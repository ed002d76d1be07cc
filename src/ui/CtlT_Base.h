// Base of the controls that draw themselves. Their picture is kept until something changed, because views that lie
// behind or beside them may paint many times a second.
#pragma once

#include "platform/Window.h"
#include "ui/KeptPicture.h"

class CCtlT_Base : public CWnd {
 protected:
    virtual void Draw(QPainter& painter) = 0;  // the whole client area, on a transparent picture
    void Redraw() {
        m_picture.Drop();
        Invalidate();
    }

    void OnPaint(QPainter& painter) override {
        m_picture.Paint(painter, ClientRect().size(), [this](QPainter& p) { Draw(p); });
    }
    void OnSize(int, int) override { Redraw(); }
    void OnEnable(bool) override { Redraw(); }
    void OnSetText() override { Redraw(); }

 private:
    KeptPicture m_picture;
};
