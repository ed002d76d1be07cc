#include "ui/VKBTarget.h"

#include "base/Messages.h"

bool CVKBTarget::OnInnerKey(int key, bool down, const QString& text) {
    m_keyboard.Send(WMU_VKB_KEY, static_cast<WParam>(key), down);
    return CEdit::OnInnerKey(key, down, text);
}
