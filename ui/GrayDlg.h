// How screens and controls run a dialog that asks something: above the grey layer.
#pragma once

#include "ui/GrayLayer.h"

class CBaseDialog;

// Answers the dialog's end code. The layer goes with it, however it ended.
int DoModalOverGrayScreen(CWnd* parent, CBaseDialog& dialog);
