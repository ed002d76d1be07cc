// setup.log in the folder of an installed version: the list of what belongs to it. All else there is the user's.
// The installation writes it; removal and the next installation read it.
#pragma once

#include <QStringList>
#include <optional>

struct SetupLog {
    QString title;
    QString exeName;
    QStringList files;      // below the folder
    QStringList shortcuts;  // whole native paths

    static QString PathIn(const QString& folder);
    // Without names that lead out of the folder. None: it is missing, or another program's file of this common name.
    static std::optional<SetupLog> Read(const QString& folder);
    QString Write(const QString& folder) const;  // empty, or what failed
};
