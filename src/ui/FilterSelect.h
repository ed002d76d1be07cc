// The bar on which the operator slides the amplitude filter of a view: its palette, a dB scale and a pointer at the
// level. The parent follows by WMU_FILTER_LEVEL while it is dragged.
#pragma once

#include "setup/ColorRepresentation.h"
#include "ui/CtlT_Base.h"

class CCTL_FilterSelect : public CCtlT_Base {
 public:
    // `palette` is the view's own, unfiltered; `dac`: the view shows levels relative to the DAC curve.
    void Begin(const Palette& palette, bool dac, int level, const CColorRepresentation& colors);

 protected:
    void Draw(QPainter& painter) override;
    void OnLButtonDown(QPoint point) override;
    void OnLButtonUp(QPoint point) override;
    void OnRButtonDown(QPoint point) override;
    void OnMouseMove(QPoint point, Qt::MouseButtons buttons) override;
    void OnCaptureLost() override { m_dragging = false; }

 private:
    int ScaleLeft() const;
    int LevelAt(int x) const;
    void SetLevel(int level);

    Palette m_palette{};
    CColorRepresentation m_colors;
    bool m_dac = false;
    int m_level = FilterOff;
    int m_startLevel = FilterOff;
    bool m_dragging = false;
};
