// A recording that the end of the program would have lost. The live C-scan screen keeps it as a result wherever there
// is room; the next connect screen tells the operator, and brings it to the other results.
#pragma once

#include <QString>
#include <functional>

#include "platform/WriteResult.h"

class CWnd;

// `write` gets the path of a new file, and another one each time that it fails.
void KeepRecording(const std::function<WriteResult(const QString& path)>& write);
void TellKeptRecording(CWnd* screen);  // until he has read it
