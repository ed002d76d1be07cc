// The grey layer over a window while a dialog asks something above it.
#pragma once

#include "platform/Window.h"

class CBaseDialog;

class CDLG_GrayDlg : public CWnd {
 public:
    // Covers the whole top-level window of `parent`, or the active one without it, until the object goes.
    explicit CDLG_GrayDlg(CWnd* parent);
    ~CDLG_GrayDlg() override { DestroyWindow(); }

 protected:
    void OnPaint(QPainter& painter) override;
};

// Runs the dialog above the grey layer and answers its end code. The layer goes with it, however it ended.
int DoModalOverGrayScreen(CWnd* parent, CBaseDialog& dialog);
