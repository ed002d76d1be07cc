// The installer's work on files and folders. Paths are native. What can fail returns a text for the operator, with path
// and reason, and an empty one when it went well.
#pragma once

#include <QStringList>
#include <optional>

QString CantDo(const char* action, const QString& path, const QString& reason);  // "Can't write PATH:\nREASON"

bool StaysInFolder(const QString& name);  // for names from script and log: not empty, not absolute, without ".."
QString ParentFolder(const QString& path);
QString NearestExisting(const QString& path);  // itself, or the first folder above it that is there
bool IsSameFolder(const QString& one, const QString& other);

std::optional<QStringList> ReadLines(const QString& path);  // UTF-8; in either form of paths
// These make missing folders.
QString WriteText(const QString& path, const QString& text);
QString CopyInto(const QString& from, const QString& to);

QString DeleteOne(const QString& path);  // a missing file is no failure
// Those of `folder` and below it that hold no file. Never follows a link.
void DeleteEmptyFolders(const QString& folder);
// Moves all that `from` holds, and replaces nothing: a file whose name is taken gets ".kept" behind it. What can't be
// moved stays.
void MoveContents(const QString& from, const QString& to);
// The two change places; `target` may be missing. That is one stroke where the file system can do it. Else `target` is
// called `aside` for a moment.
QString ExchangeFolders(const QString& fresh, const QString& target, const QString& aside);
