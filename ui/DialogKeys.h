// What the instrument's Enter and Escape do in a dialog: dialogs call HandleEndKeys for each key that they have no use
// of their own for.
#pragma once

#include "base/Messages.h"
#include "platform/Dialog.h"

inline bool HandleEndKeys(CDialog& dialog, WParam key) {
    if (key == KeyCodeEnter) dialog.OnOK();
    if (key == KeyCodeEscape) dialog.OnCancel();
    return key == KeyCodeEnter || key == KeyCodeEscape;
}
