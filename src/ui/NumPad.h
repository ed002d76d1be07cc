// The pad on which a finger types a number. Parameter controls and the encoder settings run it modally and read the
// value when it ends with OK.
#pragma once

#include <vector>

#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"

class CDLG_NumPad : public CDialogNC {
 public:
    explicit CDLG_NumPad(CWnd* parent = nullptr);

    void SetTitle(const QString& title) { m_title = title; }
    void SetValue(double value) { m_value = value; }
    void SetDecimals(int decimals) { m_decimals = std::clamp(decimals, 0, 4); }  // of the number shown at the start
    // When no digit was typed: exactly the value that was set, or its negative, however it was rounded for the display.
    double GetValue() const { return m_value; }

 protected:
    bool OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id, int code, CWnd* control) override;
    bool OnKeyDown(int key) override;
    bool OnChar(const QString& text) override;
    void OnOK() override;

 private:
    void Type(QChar sign);
    void Erase();
    void ChangeSign();
    void SetTyped(const QString& text);

    QString m_title;
    double m_value = 0;
    int m_decimals = 0;
    QString m_text;
    bool m_typed = false;       // the text is the operator's, not the value shown at the start
    bool m_signChosen = false;  // the operator has turned the sign of that value
    std::vector<OwnedWindow<CSmallButton>> m_keys;
};
