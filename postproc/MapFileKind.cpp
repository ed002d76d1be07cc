#include "postproc/MapFileKind.h"

#include "base/AppState.h"
#include "base/LDBReader.h"
#include "cscan/TechniqueFile.h"
#include "platform/Paths.h"
#include "setup/GeometryColl.h"
#include "setup/ScanSetup.h"

namespace {

std::pair<Text, const char*> GetDescriptionAndPrefix(const ScanSetup& setup) {
    if (setup.GetScanKind() == KindCurved) return {Text::PipeMapFiles, "TMC"};
    if (setup.GetScanKind() != KindAsymmetric) return {Text::PlateMapFiles, "MSC"};
    return {Text::JointScanFiles, setup.GetGeometry()->GetProbePlate() == Plate::East ? "EST" : "WST"};
}

}  // namespace

ReviewFiles::Kind GetMapFileKind(const ScanSetup& setup) {
    const auto [description, prefix] = GetDescriptionAndPrefix(setup);
    const QString extension = QLatin1String(GetTechniqueExtension(setup.GetScanKind()));
    return {extension, QStringLiteral("%1 (*.%2)|*.%2||").arg(LangText(description), extension), QLatin1String(prefix)};
}

QString GetMapFolder() {
    return Paths::Join(AppState::Get().dataRoot, QStringLiteral("KORVEL Vorl Results Files"));
}
