// Draws a report as a PDF file in memory, for the printer. CPrinter calls it.
#pragma once

#include "report/ReportContent.h"

namespace report {

// All sheets are portrait; landscape pages are turned on them. Pictures lose nothing.
QByteArray MakePdf(const Content& content);

}  // namespace report
