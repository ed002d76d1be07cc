#include "report/ReportContent.h"

#include <numeric>

namespace report {

QString Paragraph::PlainText() const {
    QString text;
    for (const TextRun& run : runs) text += run.text;
    return text;
}

float Table::Width() const {
    return std::accumulate(columnWidths.begin(), columnWidths.end(), 0.0f);
}

QSizeF PageSetup::Paper(bool turned) const {
    const QSizeF sheet = letter ? QSizeF(215.9, 279.4) : QSizeF(210, 297);
    return turned ? sheet.transposed() : sheet;
}

}  // namespace report
