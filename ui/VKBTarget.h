// An edit that tells the on-screen keyboard which keys go down and up, so that the keyboard shows what a real one
// types.
#pragma once

#include "platform/Edit.h"

class CVKBTarget : public CEdit {
 public:
    void SetKeyboard(const CWnd& keyboard) { m_keyboard = keyboard.Handle(); }

 protected:
    bool OnInnerKey(int key, bool down, const QString& text) override;

 private:
    WindowHandle m_keyboard;
};
