// The fonts of a report, made once for each family, size and style. The running report is the only user: it clears the
// collection before and after it prints, and no index survives that.
#pragma once

#include <QFont>

enum FontStyle { FontRegular = 0, FontBold = 1, FontItalic = 2, FontUnderlined = 4, FontStruckOut = 8 };  // added up

class CFontCollection {
 public:
    // A family outside 0 to 2 counts as 0. Returns the font's index.
    static int FindOrAdd(int family, float points, int style);
    static const QFont* GetFont(int index);  // none outside the collection; valid until Clear
    static void Clear();
};
