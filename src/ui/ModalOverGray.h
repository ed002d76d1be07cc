// How screens and controls run a dialog that asks something: above windows that are all grey.
#pragma once

class CBaseDialog;
class CWnd;

// Answers the dialog's end code. The grey goes with it, however it ended.
int DoModalOverGrayScreen(CWnd* parent, CBaseDialog& dialog);
