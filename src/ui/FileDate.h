// When a file was last changed, as all lists of files write it, and as results and reports do.
#pragma once

#include <QString>
#include <optional>

std::optional<qint64> ReadFileDate(const QString& nativePath);  // seconds since 1970; nothing when the file is gone
QString FormatFileDate(qint64 seconds);                         // local time, as "24/12/2026  16:08"
QString FormatLongDate(qint64 seconds);  // the same for readers in all countries, as "24-Dec-2026 16:08"
