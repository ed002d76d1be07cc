#include "settings/PulrecScreens.h"

#include "platform/Paths.h"
#include "settings/PulrecDialog.h"
#include "ui/GrayDlg.h"

int RunPulrecDialog(CWnd* parent, ScanSetup& setup, const PulrecTask& task) {
    CDLGT_Pulrec2D dialog(setup, task);
    return DoModalOverGrayScreen(parent, dialog);
}

OwnedWindow<CBaseDialog> MakePulrecReview(const QString& path) {
    const QString extension = Paths::Extension(path).toLower();
    const bool pipe = extension == u"prt" || extension == u"ptc";
    ScanSetupOptions options{.kind = KindSector, .side = SideWest, .mode = ScanMode::Settings, .reviewCopy = true};
    if (pipe) options.kind = KindCurved;
    if (extension == u"pta") options.kind = KindAsymmetric;
    options.tofdPair = extension == u"ptc" || extension == u"ptf" || extension == u"pta";
    auto setup = std::make_unique<ScanSetup>(options);
    setup->SetName(path);
    return MakeWindow<CDLGT_Pulrec2D>(std::move(setup));
}
