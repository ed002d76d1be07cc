#include "settings/MapDialogs.h"

#include "settings/FilterSet.h"
#include "settings/GainChange.h"
#include "settings/GainCorrDisp.h"
#include "ui/ModalOverGray.h"

std::optional<MapFilter> AskMapFilter(CWnd* parent, const ScanSetup& setup, const FilterScale& scale,
                                      const MapFilter& now) {
    CDLG_FilterSet dialog(setup, scale, now);
    if (DoModalOverGrayScreen(parent, dialog) != DialogOk) return {};
    return dialog.GetFilter();
}

bool AskScanGain(CWnd* parent, ScanSetup& setup, float recordedGain) {
    CDLG_GainChange dialog(setup, recordedGain);
    return DoModalOverGrayScreen(parent, dialog) == DialogOk;
}

void ShowGainCorrection(CWnd* parent, const ScanSetup& setup, const QString& source, const QString& date) {
    CDLG_GainCorrDisp dialog(setup, source, date);
    DoModalOverGrayScreen(parent, dialog);
}
