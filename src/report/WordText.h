// The content of a report in Word's markup. `SaveForWord` packs it into the file. Word refuses a document whose
// elements stand in another order than the schema's (ECMA-376), so check changes against that.
#pragma once

#include "report/ReportContent.h"

namespace report {

struct WordText {
    QString document;
    QString pageNumbers;         // Word's own page header, known to the document as `PageNumbersId`
    std::vector<QImage> images;  // each once, known to the document as `ImageId`
};
WordText MakeWordText(const Content& content);

inline const QString RelationshipsNamespace =
    QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships");
inline const QString PageNumbersId = QStringLiteral("header1");
QString ImageId(size_t index);
QString WordPart(const QString& root, const QString& inside);  // the root element, with all namespaces

}  // namespace report
