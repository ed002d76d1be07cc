// Asks which of a set-up's two palettes is to be edited: DialogOk the one over the DAC curve, any other end the linear
// one. CPaletteChoice runs it above the grey layer.
#pragma once

#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"

class CDLG_ColorPalettePopup : public CDialogNC {
 public:
    explicit CDLG_ColorPalettePopup(CWnd* parent);
    ~CDLG_ColorPalettePopup() override { DestroyWindow(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;

 private:
    CSmallButton m_linear, m_dac;
};
