// Shows the coordinate of the encoder in use, so that the operator can check its ratio against a ruler. The encoder
// settings run it. Ends with OK, with `Recalibrate`, or cancelled, which it also does when the values stay away.
#pragma once

#include "platform/Static.h"
#include "settings/EncoderDialog.h"
#include "ui/SmallButton.h"

class CDLG_EncTest : public CEncoderDialog {
 public:
    enum ControlId { IdReset = 1000, IdLabel = 1059, IdValue = 1060, IdRecalibrate = 1076 };
    static constexpr int Recalibrate = 456;

    explicit CDLG_EncTest(bool inch);
    ~CDLG_EncTest() override { DestroyWindow(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    ControlColors OnCtlColor(const CWnd& control) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnCancel() override {}  // Escape would drop a calibration, too
    void OnEncoderValues(const INCOMING_DATA& record) override;
    void OnNoEncoder() override;

 private:
    CStatic m_label, m_value;
    CSmallButton m_reset, m_ok, m_recalibrate;
};
