#include "ascan/ByteLine.h"

#include <optional>

#include "base/Numbers.h"

namespace {

// The line through both points: y from x when it is flat, x from y when it is steep.
struct Slope {
    bool steep;
    double factor;
    double offset;

    Slope(QPoint p1, QPoint p2) {
        const double dx = double{1} * p2.x() - p1.x(), dy = double{1} * p2.y() - p1.y();
        steep = std::abs(dx) < std::abs(dy);
        factor = steep ? dx / dy : dy / dx;
        offset = steep ? p2.x() - factor * p2.y() : p2.y() - factor * p2.x();
    }
    double At(int along) const { return factor * along + offset; }
};

int Rounded(double positive) {
    return static_cast<int>(positive + 0.5);
}

// Both ends lie in the picture, and so does all that is between them.
void DrawInside(ByteImage& picture, const Slope& slope, QPoint from, QPoint to, uint8_t entry) {
    uint8_t* bytes = picture.Row(0);
    const int stride = picture.Stride();
    if (slope.steep) {
        const int last = std::max(from.y(), to.y());
        for (int y = std::min(from.y(), to.y()); y <= last; ++y) bytes[y * stride + Rounded(slope.At(y))] = entry;
    } else {
        const int last = std::max(from.x(), to.x());
        for (int x = std::min(from.x(), to.x()); x <= last; ++x) bytes[Rounded(slope.At(x)) * stride + x] = entry;
    }
}

// From a point in the clip rectangle to the last pixel that is still inside.
void DrawOutwards(ByteImage& picture, const QRect& clip, const Slope& slope, QPoint from, QPoint to, uint8_t entry) {
    int along = slope.steep ? from.y() : from.x();
    const int end = slope.steep ? to.y() : to.x(), step = end < along ? -1 : 1;
    for (;; along += step) {
        const int across = RoundHalfAway(slope.At(along));
        const QPoint pixel = slope.steep ? QPoint(across, along) : QPoint(along, across);
        if (!clip.contains(pixel)) return;
        picture.Row(pixel.y())[pixel.x()] = entry;
        if (along == end) return;
    }
}

unsigned OutCode(const QRect& clip, QPoint p) {
    return (p.x() < clip.left()    ? 1u
            : p.x() > clip.right() ? 2u
                                   : 0u) |
           (p.y() < clip.top()      ? 4u
            : p.y() > clip.bottom() ? 8u
                                    : 0u);
}

// Where a line between two outside points enters and leaves. Through a corner it meets two edges in one point, and near
// one it may meet three: the first cut and the one farthest from it are the ends.
std::optional<std::pair<QPoint, QPoint>> CutWithEdges(const QRect& clip, QPoint p1, QPoint p2) {
    const double m = (double{1} * p2.y() - p1.y()) / (double{1} * p2.x() - p1.x()), q = p2.y() - m * p2.x();
    const QPoint cuts[] = {{clip.left(), RoundHalfAway(m * clip.left() + q)},
                           {clip.right(), RoundHalfAway(m * clip.right() + q)},
                           {RoundHalfAway((clip.top() - q) / m), clip.top()},
                           {RoundHalfAway((clip.bottom() - q) / m), clip.bottom()}};
    std::optional<QPoint> first, farthest;
    int64_t distance = 0;
    for (const QPoint& cut : cuts) {
        if (!clip.contains(cut)) continue;
        if (!first) {
            first = cut;
            continue;
        }
        const int64_t dx = cut.x() - first->x(), dy = cut.y() - first->y();
        if (dx * dx + dy * dy > distance) {
            distance = dx * dx + dy * dy;
            farthest = cut;
        }
    }
    if (!farthest) return std::nullopt;
    return std::pair(*first, *farthest);
}

}  // namespace

void DrawByteColumn(ByteImage& picture, const QRect& clip, int x, int y1, int y2, uint8_t entry) {
    if (x < clip.left() || x > clip.right()) return;
    const int first = std::max(std::min(y1, y2), clip.top()), last = std::min(std::max(y1, y2), clip.bottom());
    if (first > last) return;
    uint8_t* pixel = picture.Row(first) + x;
    for (int y = first; y <= last; ++y, pixel += picture.Stride()) *pixel = entry;
}

void DrawByteRow(ByteImage& picture, const QRect& clip, int y, int x1, int x2, uint8_t entry) {
    if (y < clip.top() || y > clip.bottom()) return;
    const int first = std::max(std::min(x1, x2), clip.left()), last = std::min(std::max(x1, x2), clip.right());
    if (first <= last) std::fill(picture.Row(y) + first, picture.Row(y) + last + 1, entry);
}

void DrawByteLine(ByteImage& picture, const QRect& clip, QPoint p1, QPoint p2, uint8_t entry) {
    if (p1.x() == p2.x()) return DrawByteColumn(picture, clip, p1.x(), p1.y(), p2.y(), entry);
    if (p1.y() == p2.y()) return DrawByteRow(picture, clip, p1.y(), p1.x(), p2.x(), entry);
    const unsigned out1 = OutCode(clip, p1), out2 = OutCode(clip, p2);
    if ((out1 & out2) != 0) return;
    const Slope slope(p1, p2);
    if (out1 == 0 && out2 == 0)
        DrawInside(picture, slope, p1, p2, entry);
    else if (out1 == 0)
        DrawOutwards(picture, clip, slope, p1, p2, entry);
    else if (out2 == 0)
        DrawOutwards(picture, clip, slope, p2, p1, entry);
    else if (const auto ends = CutWithEdges(clip, p1, p2))
        DrawOutwards(picture, clip, slope, ends->first, ends->second, entry);
}
