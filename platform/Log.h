// Where failures leave their reason, on the standard error stream: qCWarning(LogFiles) << ... Any thread may write.
// QT_LOGGING_RULES="kvorl.*.debug=true" shows what goes well, too.
#pragma once

#include <QLoggingCategory>

Q_DECLARE_LOGGING_CATEGORY(LogFiles)  // "kvorl.files"
Q_DECLARE_LOGGING_CATEGORY(LogLink)   // "kvorl.link"
