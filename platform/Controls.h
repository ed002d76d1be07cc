// Makes the standard control for an item of a dialog's table; dialogs call it for the items that no member is bound to.
#pragma once

#include "platform/Dialog.h"

// Not created yet. None for ControlKind::Custom.
OwnedWindow<CWnd> MakeControl(ControlKind kind, quint32 itemFlags);
// Gives a member that is about to be bound to an item the item's form, before it is created: a CButton becomes a check
// box, a CStatic a group frame, a CEdit takes several lines. Other classes are left as they are.
void PrepareControl(CWnd& control, ControlKind kind, quint32 itemFlags);
