// Text entry, one line or several. GetText is always what the user sees; SetText is silent, typing sends
// ControlTextChanged.
#pragma once

#include "platform/QtControl.h"

class QLineEdit;
class QPlainTextEdit;

class CEdit : public CQtControl {
 public:
    explicit CEdit(bool multiLine = false);

    bool IsMultiLine() const { return m_lines != nullptr; }
    void SetMultiLine(bool multiLine);  // Enter starts a new line there; keeps the text
    // Longest text that can be typed, in characters; 0: any. Text set by code is never cut.
    void SetLimit(int characters);

    void Select(int start, int end);  // end -1: to the end of the text
    void SelectAll() { Select(0, -1); }
    void ReplaceSelection(const QString& text);  // as if typed

 protected:
    void OnAttach() override;
    void OnSetText() override;
    bool PassesToDialog(int key) const override;

 private:
    void MakeInner(bool multiLine);
    void TextEdited();
    void ApplyLimit();

    QLineEdit* m_line = nullptr;
    QPlainTextEdit* m_lines = nullptr;
    int m_limit = 0;
    QString m_accepted;  // the last text within the limit
    bool m_setting = false;
};
