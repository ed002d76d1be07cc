// The review of one scan as a map (msc, tmc, cas). The browser opens it beside itself; the result review runs it
// modally on a temporary file. A file that can't be shown brings its message, and the dialog ends while it opens.
#pragma once

#include "base/BaseDialog.h"

struct MapReviewTask {
    QString path;       // its extension names the technique
    QString name = {};  // shown instead of the path's
    bool smooth = false;
};

OwnedWindow<CBaseDialog> MakeMapReview(const MapReviewTask& task);  // not yet a window
