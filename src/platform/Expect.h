// An assertion with a safe way out, for mistakes of the program itself, never for what files, peers or operators do:
//     if (!Expect(index < count, "no such item")) return 0;
// A debug build stops there; in use the mistake is logged and the caller goes on.
#pragma once

void ReportUnexpected(const char* what, const char* file, int line);

inline bool Expect(bool holds, const char* what, const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
    if (!holds) ReportUnexpected(what, file, line);
    return holds;
}
