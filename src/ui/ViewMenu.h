// The header that switches a place on the screen between a panel of controls and the A-scan. It names what a touch
// brings; the parent does the switching when it hears WMU_VIEWMENU_TOGGLED.
#pragma once

#include "ui/CtlT_Base.h"

class CCTL_ViewMenu : public CCtlT_Base {
 public:
    bool IsAScanShown() const { return m_aScanShown; }
    void SetAScanShown(bool shown);  // silent: the page was switched by something else

 protected:
    void Draw(QPainter& painter) override;
    void OnLButtonDown(QPoint point) override;

 private:
    bool m_aScanShown = false;
};
