#include "postproc/MapFileKind.h"

#include "base/AppState.h"
#include "base/FileTag.h"
#include "base/LDBReader.h"
#include "cscan/TechniqueFile.h"
#include "platform/Paths.h"
#include "setup/GeometryColl.h"
#include "setup/ScanSetup.h"

namespace {

std::pair<Text, const char*> GetDescriptionAndPrefix(const ScanSetup& setup) {
    if (setup.GetScanKind() == KindCurved) return {Text::PipeMapFiles, "PP-TMC"};
    if (setup.GetScanKind() != KindAsymmetric) return {Text::PlateMapFiles, "PP-MSC"};
    return {Text::JointScanFiles, setup.GetGeometry()->GetProbePlate() == Plate::East ? "PP-EST" : "PP-WST"};
}

}  // namespace

FileQuestion MakeMapFileQuestion(const ScanSetup& setup, bool open) {
    const auto [description, prefix] = GetDescriptionAndPrefix(setup);
    FileQuestion question;
    question.open = open;
    question.extension = QLatin1String(GetTechniqueExtension(setup.GetScanKind()));
    question.filter = QStringLiteral("%1 (*.%2)|*.%2||").arg(LangText(description), question.extension);
    question.folder = Paths::Join(AppState::Get().dataRoot, QStringLiteral("KORVEL Vorl Results Files"));
    Paths::CreateFolder(question.folder);
    if (open) return question;
    question.prefix = QLatin1String(prefix);
    question.name = Paths::FileName(MakeNumberedFileName(question.folder, question.prefix, question.extension));
    return question;
}
