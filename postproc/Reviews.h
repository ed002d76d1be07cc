// The reviews as the browser sees them. A maker's dialog is for CPPThread::Start; none: the file was refused, and the
// operator has been told why.
#pragma once

#include "base/BaseDialog.h"

OwnedWindow<CBaseDialog> MakeCScanReview(const QString& path);  // crs
bool IsCScanReviewOpen();                                       // one at a time: a scan may take 200 MB
