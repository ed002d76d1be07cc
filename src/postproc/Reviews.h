// The reviews as the browser sees them. A maker's dialog is for CPPThread::Start; a file that is refused brings its
// message, and there is no dialog, or it ends while it opens.
#pragma once

#include "ui/BaseDialog.h"

OwnedWindow<CBaseDialog> MakeCScanReview(const QString& path);  // crs
bool IsCScanReviewOpen();                                       // one at a time: a scan may take 200 MB

OwnedWindow<CBaseDialog> MakeBScanReview(const QString& path);     // msb, tkm, asb
OwnedWindow<CBaseDialog> MakeBScanSetReview(const QString& path);  // bsr, bsd
bool IsBScanSetReviewOpen();                                       // one at a time: all sets share the work folders
