#include "ui/ModalOverGray.h"

#include "ui/BaseDialog.h"
#include "ui/GrayLayer.h"

int DoModalOverGrayScreen(CWnd* parent, CBaseDialog& dialog) {
    const GrayLayers gray;
    return dialog.DoModalTracked(parent);
}
