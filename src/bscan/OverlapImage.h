// The byte images of several B-scans laid over each other. Each one is placed by the weld's centre line and surface
// and by its own scale, so an echo keeps its millimetres whatever size, zoom or weld its view has. No widget: each
// overlap owns one.
#pragma once

#include <QRect>

#include "platform/ByteImage.h"

// Where the weld lies in an image.
struct WeldPlacement {
    QPointF origin;       // the pixel of the centre line on the (West) surface
    QPointF pixelsPerMm;  // to the east and downwards; x is negative where East is at the left
};

// No image: the view has nothing to show. All holds until the view changes.
struct OverlapSource {
    const ByteImage* image = nullptr;
    QRect content;  // the weld and its margins; it may reach a pixel beyond the image
    WeldPlacement placement;
};

class OverlapImage {
 public:
    void Start(QSize size, const WeldPlacement& placement);  // blank
    // Each pixel keeps the strongest of its own level and of all the source's pixels that it covers.
    void Add(const OverlapSource& source);
    const ByteImage& Image() const { return m_image; }

 private:
    struct Range {  // of the source's pixels; empty beside its image
        int first, end;
        bool operator==(const Range&) const = default;
    };
    static void MapAxis(std::vector<Range>& ranges, int count, double start, double step, int sourceCount);
    void Gather(const ByteImage& source, Range rows);

    ByteImage m_image;
    WeldPlacement m_placement;
    // Kept so that a frame allocates nothing.
    std::vector<Range> m_columns, m_rows;
    std::vector<uint8_t> m_sourceRow, m_row;
};
