// The grey layer over a window while a dialog or a message box asks something above it. Whoever asks holds one.
#pragma once

#include "platform/Window.h"

class CDLG_GrayDlg : public CWnd {
 public:
    // Covers the whole top-level window of `parent`, or the active one without it, until the object goes.
    explicit CDLG_GrayDlg(CWnd* parent);
    ~CDLG_GrayDlg() override { DestroyWindow(); }

 protected:
    void OnPaint(QPainter& painter) override;
};
