// Places the content of a report on pages, without changing it. The PDF is drawn from the result, and the Word writer
// takes its picture sizes from it. Millimetres from the top left corner of a page's printable area, as it is read.
#pragma once

#include <optional>

#include "report/LineBreaker.h"

namespace report {

struct PlacedLine {
    QRectF rect;
    double baseLine = 0;  // from the top of `rect`
    std::vector<Word> words;
};

struct PlacedPicture {
    const Picture* source = nullptr;  // in the content
    QRectF rect;
    std::optional<QRectF> clip;  // its cell
};

// In the order header, body, page number, stamp. Empty lines leave no trace.
struct Page {
    bool landscape = false;
    std::vector<PlacedLine> lines;
    std::vector<PlacedPicture> pictures;
};

enum class Medium { Paper, Word };  // a Word document has the orientation of its first page throughout

// At least one page; one on which the body would show nothing is left out.
std::vector<Page> LayOutPages(const Content& content, Medium medium);

constexpr float StampPoints = 8;
// In one line of that width. The names of the scans give way first.
QString WriteStamp(const Stamp& stamp, LineBreaker& breaker, double width);

}  // namespace report
