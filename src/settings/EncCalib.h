// Measures how far one tick of the encoder is: the operator sets it on a zero point, moves it 300 mm or 12 in and
// confirms. The encoder settings run it. Ends cancelled when the encoder's values stay away.
#pragma once

#include <QElapsedTimer>

#include "settings/EncoderDialog.h"
#include "ui/EncoderBitmap.h"
#include "ui/SmallButton.h"

class CDLG_EncCalib : public CEncoderDialog {
 public:
    enum ControlId { IdStep1 = 3, IdStep2 = 4, IdRestart = 5, IdPicture = 1071 };

    explicit CDLG_EncCalib(bool inch);
    ~CDLG_EncCalib() override { DestroyWindow(); }

    float GetMillimetresPerTick() const;  // after OK; negative when the encoder counts backwards

    void OnOK() override;  // the step that is due

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnEncoderValues(const INCOMING_DATA& record) override;
    void OnNoEncoder() override { OnCancel(); }

 private:
    // Frames that were on their way when the count was reset still bear the old one: only those from a 0 on count.
    enum class Phase { Ready, AwaitingZero, Measuring, Finished };

    void Begin(Phase phase);
    void Finish();
    void ShowMoving(bool moving);

    Phase m_phase = Phase::Ready;
    int32_t m_ticks = 0;
    bool m_moving = false;
    QElapsedTimer m_sinceTick;
    CEncoderBitmap m_picture;
    CSmallButton m_step1, m_restart, m_step2, m_cancel;
};
