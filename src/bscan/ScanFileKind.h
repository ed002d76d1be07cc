// How the B-scan files of each technique are named and where they lie, for all that offer or save them.
#pragma once

#include <QString>

enum class Text : int;

struct ScanFileKind {
    const char* extension;
    const char* prefix;  // of proposed names
    Text description;
    const char* folder;  // below the data root

    QString GetFolder() const;  // the whole path; it may not exist yet
    // "1WEST-name.msb": whoever opens the set takes the side from the prefix and the technique from the extension.
    QString NameInSet(int number, bool west, const QString& name) const;
};

const ScanFileKind& GetScanFileKind(int scanKind);  // a SCAN_KIND; unknown kinds are filed as sector scans
