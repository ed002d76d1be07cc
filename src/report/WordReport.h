// Saves a report as a document for Word and LibreOffice (Office Open XML), without either of them. CPrinter calls it.
#pragma once

#include "platform/WriteResult.h"
#include "report/ReportContent.h"

namespace report {

// Changes to the document are recorded as revisions, under a password that nobody knows. A failure leaves an older file
// of that name whole.
WriteResult SaveForWord(const Content& content, const QString& path);

}  // namespace report
