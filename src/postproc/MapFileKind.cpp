#include "postproc/MapFileKind.h"

#include "base/AppState.h"
#include "cscan/TechniqueFile.h"
#include "platform/Paths.h"
#include "setup/GeometryColl.h"
#include "setup/ScanSetup.h"

namespace {

const char* GetPrefix(const ScanSetup& setup) {
    if (setup.GetScanKind() == KindCurved) return "TMC";
    if (setup.GetScanKind() != KindAsymmetric) return "MSC";
    return setup.GetGeometry()->GetProbePlate() == Plate::East ? "EST" : "WST";
}

}  // namespace

ReviewFiles::Kind GetMapFileKind(const ScanSetup& setup) {
    return {QLatin1String(GetTechniqueExtension(setup.GetScanKind())), QLatin1String(GetPrefix(setup))};
}

QString GetMapFolder() {
    return Paths::Join(AppState::Get().dataRoot, QStringLiteral("KORVEL Vorl Results Files"));
}
