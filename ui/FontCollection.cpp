#include "ui/FontCollection.h"

#include <cmath>
#include <deque>

#include "ui/TouchStyle.h"

namespace {

struct Entry {
    int family;
    float points;
    int style;
    QFont font;
};

std::deque<Entry>& Entries() {
    static std::deque<Entry> entries;
    return entries;
}

}  // namespace

int CFontCollection::FindOrAdd(int family, float points, int style) {
    if (family < 0 || family > 2) family = 0;
    auto& entries = Entries();
    for (size_t i = 0; i < entries.size(); ++i) {
        const Entry& e = entries[i];
        if (e.family == family && e.style == style && std::abs(e.points - points) < 0.01f) return static_cast<int>(i);
    }
    // In points, not in pixels: the size follows the printer.
    QFont font(TouchStyle::FontFamily(family));
    font.setPointSizeF(std::max(points, 0.1f));
    font.setBold(style & FontBold);
    font.setItalic(style & FontItalic);
    font.setUnderline(style & FontUnderlined);
    font.setStrikeOut(style & FontStruckOut);
    entries.push_back({family, points, style, font});
    return static_cast<int>(entries.size()) - 1;
}

const QFont* CFontCollection::GetFont(int index) {
    const auto& entries = Entries();
    return index >= 0 && index < static_cast<int>(entries.size()) ? &entries[static_cast<size_t>(index)].font : nullptr;
}

void CFontCollection::Clear() {
    Entries().clear();
}
