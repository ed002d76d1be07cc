#include "ui/GrayDlg.h"

#include "ui/BaseDialog.h"

int DoModalOverGrayScreen(CWnd* parent, CBaseDialog& dialog) {
    const CDLG_GrayDlg gray(parent);
    return dialog.DoModalTracked(parent);
}
