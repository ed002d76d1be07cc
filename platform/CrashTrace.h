// Writes the stack of a crash before the system ends the program as it would have done anyway. `KeepFailures` turns it
// on. The addresses become names by the program as it was built, before the installer stripped it.
#pragma once

#include <QByteArray>

class FailureFile;

// Both live as long as the program. `program` is written with each stack.
void TraceCrashes(const FailureFile& file, const QByteArray& program);
