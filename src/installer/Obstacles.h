// What can stand in the way of installing or removing, asked before anything is changed. Each answer is a text for the
// operator, or empty when the way is free. Paths are native.
#pragma once

#include <QString>

QString WhyNotWritable(const QString& folder);  // it need not exist yet
QString WhyNoRoom(const QString& folder, qint64 bytes);
// A running program loads some of its libraries late, and would then mix two versions. The asking one doesn't count.
QString WhyInUse(const QString& folder, const QString& title);
