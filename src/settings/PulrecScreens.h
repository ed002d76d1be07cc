// The two roads into the pulser-receiver dialog: the preview tunes a live channel in it, the browser shows a file.
#pragma once

#include "settings/PulrecRules.h"
#include "ui/BaseDialog.h"

// Runs over the grey layer and ends when the instrument has left its mode. DialogOk: accepted. The set-up is the only
// one in the program's hub. A coupling channel gets its fixed values and locks here; what an opened set brought for the
// channel is restored.
int RunPulrecDialog(CWnd* parent, ScanSetup& setup, const PulrecTask& task);

// For CPPThread::Start. The extension says which kind of set-up the file holds. A file that can't be shown brings its
// message, and the dialog ends without having appeared.
OwnedWindow<CBaseDialog> MakePulrecReview(const QString& path);
