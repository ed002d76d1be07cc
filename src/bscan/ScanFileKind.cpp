#include "bscan/ScanFileKind.h"

#include "base/Texts.h"
#include "platform/Paths.h"
#include "setup/ScanSetup.h"

QString ScanFileKind::GetFolder() const {
    return Paths::Join(Paths::Known(KnownFolder::DataRoot), folder);
}

QString ScanFileKind::NameInSet(int number, bool west, const QString& name) const {
    const QString stored = QString::number(number) + (west ? "WEST-" : "EAST-") + Paths::SafeName(name);
    const QString ending = u'.' + QString(extension);
    return Paths::ShortenName(stored.endsWith(ending, Qt::CaseInsensitive) ? stored : stored + ending);
}

const ScanFileKind& GetScanFileKind(int scanKind) {
    static constexpr ScanFileKind Plate{"msb", "MSB", Text::PlateScanFiles, "KORVEL PA Mavron Scan"};
    static constexpr ScanFileKind Pipe{"tkm", "TKM", Text::PipeScanFiles, "KORVEL PA Mavron CU Scan"};
    static constexpr ScanFileKind Joint{"asb", "ASB", Text::JointScanFiles, "KORVEL PA Mavron A Scan"};
    return scanKind == KindCurved ? Pipe : scanKind == KindAsymmetric ? Joint : Plate;
}
