// The table of defects as a spreadsheet (xlsx), with numbers that can be summed. The table window calls it.
#pragma once

#include "defects/DefectValues.h"
#include "platform/WriteResult.h"

// A failure leaves an older file of that name whole.
WriteResult WriteDefectSheet(const QString& path, const DefectValues& values, const DefectList& defects);
