#include "settings/PulrecScreens.h"

#include "platform/Paths.h"
#include "settings/PulrecDialog.h"
#include "setup/WeldKinds.h"
#include "ui/ModalOverGray.h"

int RunPulrecDialog(CWnd* parent, ScanSetup& setup, const PulrecTask& task) {
    CDLGT_Pulrec2D dialog(setup, task);
    return DoModalOverGrayScreen(parent, dialog);
}

OwnedWindow<CBaseDialog> MakePulrecReview(const QString& path) {
    const QString extension = Paths::Extension(path).toLower();
    ScanSetupOptions options{
        .kind = GetScanKindOfFile(path), .side = SideWest, .mode = ScanMode::Settings, .reviewCopy = true};
    options.tofdPair = extension == u"ptc" || extension == u"ptf" || extension == u"pta";
    auto setup = std::make_unique<ScanSetup>(options);
    setup->SetPath(path);
    return MakeWindow<CDLGT_Pulrec2D>(std::move(setup));
}
