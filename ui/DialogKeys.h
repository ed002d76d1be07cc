// The instrument's keys that end a dialog: Enter confirms, Escape cancels. Dialogs call it for each WMU_KEY that they
// have no use of their own for.
#pragma once

#include "platform/Dialog.h"

enum InstrumentKey { KeyCodeEscape = 17, KeyCodeEnter = 18 };

inline bool HandleEndKeys(CDialog& dialog, WParam key) {
    if (key == KeyCodeEnter) dialog.OnOK();
    if (key == KeyCodeEscape) dialog.OnCancel();
    return key == KeyCodeEnter || key == KeyCodeEscape;
}
