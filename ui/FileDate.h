// When a file was last changed, as all lists of files write it.
#pragma once

#include <QString>

QString FormatFileDate(qint64 seconds);  // since 1970; local time, as "24/12/2026  16:08"
