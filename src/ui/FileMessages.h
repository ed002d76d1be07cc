// Tells the operator how reading or writing a file ended. Called by the window that asked for the file.
#pragma once

#include "base/FileResult.h"
#include "base/Texts.h"
#include "platform/WriteResult.h"

class CWnd;

// Says nothing for Done and Newer; `unreadable` only when the file can be reached.
void TellFileResult(CWnd* owner, const QString& path, FileResult result, Text unreadable = Text::WrongOrCorruptFile);

// True: not a byte can be read, as on a stick that was pulled, and the operator was told. Such a file isn't damaged.
bool TellUnreachable(CWnd* owner, const QString& path);

// "The file can't be saved.", below it what the system said (`WriteResult::Reason`, `FileWriter::Reason`), and what
// helps against that.
void TellNotSaved(CWnd* owner, const QString& reason, Text text = Text::FileNotSaved);
// The same of the program's own files: where they belong, nothing can be saved.
void TellNothingSaved(CWnd* owner, const QString& reason);
// True when the file was written; else tells the operator: `return CheckSaved(this, WriteSet(path));`
bool CheckSaved(CWnd* owner, const WriteResult& result, Text text = Text::FileNotSaved);
