// The script setup.lst, which says what is installed and where. `pack` writes it, the dialog reads it once.
#pragma once

#include <QStringList>
#include <optional>
#include <vector>

struct SetupFile {
    QString name;    // in the payload; may hold folders ("lib/libzip.so.4")
    QString target;  // below the target folder
};

struct SetupScript {
    QString title;
    QString version;
    QString exeName;  // of the program, which is one of the files
    QString target;   // the folder, in the program's own form of paths
    bool autostart = false;
    QStringList uninstall;  // programs that can't stay beside this one
    std::vector<SetupFile> files;
};

// None: it is damaged. A line can't be understood, or title, target or the program are missing.
std::optional<SetupScript> ReadSetupScript(const QString& path);

// The program's name below the target folder; empty when the files don't hold it.
QString ProgramFile(const SetupScript& script);
