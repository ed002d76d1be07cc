// The gallery's dialog with the controls that the finger style draws: lists, boxes, marks, edits and scroll bars, each
// enabled and disabled.
#pragma once

#include "ui/BaseDialog.h"

std::unique_ptr<CBaseDialog> MakeListsDialog(CWnd& page);
