// An edit that tells the on-screen keyboard which keys go down and up, so that the keyboard shows what a real one
// types.
#pragma once

#include <optional>

#include "platform/Edit.h"

class CVKBTarget : public CEdit {
 public:
    void SetKeyboard(const CWnd& keyboard) { m_keyboard = keyboard.Handle(); }
    // The text is a name that is proposed: the first touch selects it, so that the next key replaces it, and only
    // another one places the cursor. Both leave the ending alone, if it is one of these ("crs").
    void SetProposal(const QStringList& endings = {}) { m_endings = endings; }

 protected:
    bool OnInnerKey(int key, bool down, const QString& text) override;
    void OnSetText() override;
    void OnFocus(bool got) override;
    bool eventFilter(QObject* object, QEvent* event) override;

 private:
    int NameLength() const;
    bool IsProposed() const { return !m_touched && GetText() == m_givenText; }
    void PlaceCursor(QMouseEvent& event);

    WindowHandle m_keyboard;
    std::optional<QStringList> m_endings;  // none: the text is no proposal
    QString m_givenText;
    bool m_touched = false;    // since it was given or got the focus
    bool m_selecting = false;  // the finger that has selected it is still down
};
