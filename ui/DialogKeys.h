// The instrument's keys as WMU_KEY names them, and what Enter and Escape do in a dialog: dialogs call HandleEndKeys for
// each key that they have no use of their own for.
#pragma once

#include "platform/Dialog.h"

enum InstrumentKey {
    KeyCodeLeft = 13,
    KeyCodeUp = 14,
    KeyCodeRight = 15,
    KeyCodeDown = 16,
    KeyCodeEscape = 17,
    KeyCodeEnter = 18
};

inline bool HandleEndKeys(CDialog& dialog, WParam key) {
    if (key == KeyCodeEnter) dialog.OnOK();
    if (key == KeyCodeEscape) dialog.OnCancel();
    return key == KeyCodeEnter || key == KeyCodeEscape;
}
