// The kinds of stored files that the browser lists and opens: one row for each. A new review is entered in Viewers.cpp
// and nowhere else.
#pragma once

#include <span>

#include "base/LDBReader.h"
#include "ui/BaseDialog.h"

struct Viewer {
    const char* extension;  // without the dot
    Text typeText;
    // Not yet a window; the browser hands it to CPPThread::Start. A file that can't be shown brings its message, and
    // the maker answers with none, or the dialog ends while it opens.
    OwnedWindow<CBaseDialog> (*make)(const QString& path);
};

std::span<const Viewer> GetViewers();

// By the whole extension of a name or path, without regard to case. None: no such kind.
const Viewer* FindViewer(const QString& path);
