#include "platform/Expect.h"

#include <QtGlobal>
#include <cstdlib>

void ReportUnexpected(const char* what, const char* file, int line) {
    qCritical("%s:%d: unexpected: %s", file, line, what);
#ifndef NDEBUG
    std::abort();
#endif
}
