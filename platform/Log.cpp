#include "platform/Log.h"

Q_LOGGING_CATEGORY(LogFiles, "kvorl.files", QtInfoMsg)
Q_LOGGING_CATEGORY(LogLink, "kvorl.link", QtInfoMsg)
