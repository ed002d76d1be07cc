// The order in which the operator expects names of files and folders. Used by everything that lists them.
#pragma once

#include <QStringView>

// Negative: `a` comes first. Case doesn't count, and numbers count as numbers: "Weld 2" stands before "weld 10",
// "0.375" before "0.5".
int CompareNames(QStringView a, QStringView b);
