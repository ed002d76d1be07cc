#include "setup/WeldKinds.h"

#include "platform/Paths.h"

int GetScanKindOfFile(const QString& path) {
    static const QStringList pipe{"tkm", "tmc", "prt", "ptc"}, joint{"asb", "cas", "pta"};
    const QString extension = Paths::Extension(path);
    if (pipe.contains(extension, Qt::CaseInsensitive)) return KindCurved;
    return joint.contains(extension, Qt::CaseInsensitive) ? KindAsymmetric : KindSector;
}
