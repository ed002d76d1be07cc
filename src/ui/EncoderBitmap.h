// The picture of the encoder calibration: a ruler with the zero and the end point, and the encoder at the one where it
// has to be now. The calibration dialog owns it and moves it on.
#pragma once

#include "ui/CtlT_Base.h"

class CEncoderBitmap : public CCtlT_Base {
 public:
    static constexpr QSize Size{306, 200};

    void SetInch(bool inch);    // the travel is 12 in instead of 300 mm
    void SetStep(int step);     // 0 or less: at the zero point, else at the end point
    void Animate(bool moving);  // the encoder turns; afterwards it stands at the end point

 protected:
    void Draw(QPainter& painter) override;
    void OnTimer(int id) override;

 private:
    void DrawRuler(QPainter& painter) const;
    void DrawPoint(QPainter& painter, int x, const QString& text, bool wanted) const;
    void DrawEncoder(QPainter& painter, int x) const;

    bool m_inch = false;
    bool m_atEnd = false;
    bool m_blink = false;
};
