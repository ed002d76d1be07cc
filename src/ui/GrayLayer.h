// The grey over all windows that wait while a dialog or a message box asks something. Whoever asks holds one.
#pragma once

#include <vector>

#include "platform/Window.h"

class CDLG_GrayDlg : public CWnd {
 public:
    explicit CDLG_GrayDlg(CWnd& window);  // covers the whole top-level window until the object goes
    ~CDLG_GrayDlg() override { DestroyWindow(); }

    static bool Covers(const CWnd& window);

 protected:
    void OnPaint(QPainter& painter) override;
};

class GrayLayers {
 public:
    // Over all windows in sight that aren't grey yet, but for the one that shows what the dialog does.
    explicit GrayLayers(const CWnd* clear = nullptr);

 private:
    std::vector<std::unique_ptr<CDLG_GrayDlg>> m_layers;
};
