// The table of defects as a spreadsheet (xlsx), with numbers that can be summed. The table window calls it.
#pragma once

#include "defects/DefectValues.h"
#include "platform/WriteResult.h"

// `reviewed`: the file that the defects were found in, and its scan. `notes`: below the table. A failure leaves an
// older sheet of that name whole.
WriteResult WriteDefectSheet(const QString& path, const QString& reviewed, const QStringList& notes,
                             const DefectValues& values, const DefectList& defects);
