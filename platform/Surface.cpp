#include "platform/Surface.h"

#include <QPainterPath>
#include <numbers>

namespace {

constexpr double Pi = std::numbers::pi;

// Lengths of the drawn and the left out stretches of a line, in pixels.
struct DashPattern {
    std::array<int, 4> lengths;
    int total;
};
constexpr DashPattern Patterns[] = {{{1, 0, 0, 0}, 1}, {{3, 3, 0, 0}, 6}, {{10, 5, 0, 0}, 15}, {{9, 4, 3, 4}, 20}};

bool IsDrawn(const DashPattern& pattern, int64_t step) {
    int64_t rest = step % pattern.total;
    for (size_t i = 0; i < pattern.lengths.size(); ++i) {
        if (rest < pattern.lengths[i]) return i % 2 == 0;
        rest -= pattern.lengths[i];
    }
    return false;
}

int64_t FloorDiv(int64_t a, int64_t b) {
    return a >= 0 ? a / b : -((-a + b - 1) / b);
}

// Draws lines pixel by pixel; the pattern of dashes runs on over joined lines.
class LineDrawer {
 public:
    LineDrawer(QImage& image, const Pen& pen)
        : m_bits(reinterpret_cast<QRgb*>(image.bits())),
          m_stride(image.bytesPerLine() / 4),
          m_width(image.width()),
          m_height(image.height()),
          m_pen(pen),
          m_color(ToQRgb(pen.color)),
          m_thickness(std::max(pen.width, 1)),
          m_pattern(Patterns[static_cast<int>(pen.style)]) {}

    void Draw(QPoint from, QPoint to) {
        const int64_t dx = int64_t{to.x()} - from.x(), dy = int64_t{to.y()} - from.y();
        const bool steep = std::abs(dy) > std::abs(dx);
        const int64_t major = steep ? dy : dx, minor = steep ? dx : dy;
        const int64_t length = std::abs(major);
        if (length == 0) return;
        const int64_t sign = major < 0 ? -1 : 1;
        const int64_t start = steep ? from.y() : from.x(), side = steep ? from.x() : from.y();
        const int64_t limit = steep ? m_height : m_width;

        // Only the steps inside the surface: lines of magnified pictures can be millions of pixels long.
        const int64_t margin = m_thickness;
        const int64_t first = std::max<int64_t>(0, sign > 0 ? -margin - start : start - limit - margin);
        const int64_t last = std::min(length, sign > 0 ? limit + margin - start : start + margin + 1);
        if (m_thickness > 1 && m_pen.style == PenStyle::Solid) Stamp(from, m_thickness, m_thickness, m_color);
        for (int64_t i = first; i < last; ++i) {
            const int64_t along = start + sign * i;
            const int64_t across = side + FloorDiv(2 * i * minor + length, 2 * length);
            const bool drawn = m_pen.style == PenStyle::Solid || IsDrawn(m_pattern, m_step + i);
            if (!drawn && !m_pen.opaqueGaps) continue;
            const QRgb color = drawn ? m_color : ToQRgb(Rgb(0, 0, 0));
            if (steep)
                Put(across, along, m_thickness, 1, color);
            else
                Put(along, across, 1, m_thickness, color);
        }
        m_step += length;
    }

 private:
    void Put(int64_t x, int64_t y, int width, int height, QRgb color) {
        if (width == 1 && height == 1) {
            if (x >= 0 && y >= 0 && x < m_width && y < m_height) m_bits[y * m_stride + x] = color;
            return;
        }
        if (x < -width || y < -height || x > m_width + width || y > m_height + height) return;
        Stamp(QPoint(static_cast<int>(x), static_cast<int>(y)), width, height, color);
    }

    void Stamp(QPoint at, int width, int height, QRgb color) {
        const QRect rect =
            QRect(at.x() - width / 2, at.y() - height / 2, width, height) & QRect(0, 0, m_width, m_height);
        for (int y = rect.top(); y <= rect.bottom(); ++y)
            std::fill_n(m_bits + y * m_stride + rect.left(), rect.width(), color);
    }

    QRgb* m_bits;
    qsizetype m_stride;
    int m_width, m_height;
    const Pen& m_pen;
    QRgb m_color;
    int m_thickness;
    const DashPattern& m_pattern;
    int64_t m_step = 0;
};

// The part of a copy that lies inside both pictures, as offsets within the source rectangle.
struct CopyRange {
    int first = 0, end = 0;

    CopyRange(int to, int toLimit, int from, int length, int fromLimit, bool reversed = false) {
        const int lowCut = std::max(0, -from), highCut = std::max(0, from + length - fromLimit);
        first = std::max(reversed ? highCut : lowCut, -to);
        end = std::min(length - (reversed ? lowCut : highCut), toLimit - to);
    }
    int Length() const { return end - first; }
};

template <class RowFunction>
void ForEachRow(QImage& to, QPoint at, const QImage& from, const QRect& source, RowFunction function) {
    const CopyRange columns(at.x(), to.width(), source.x(), source.width(), from.width());
    const CopyRange rows(at.y(), to.height(), source.y(), source.height(), from.height());
    if (columns.Length() <= 0 || rows.Length() <= 0) return;
    uchar* toBits = to.bits();
    const uchar* fromBits = &to == &from ? toBits : from.constBits();
    const qsizetype toStride = to.bytesPerLine(), fromStride = from.bytesPerLine();
    const bool upwards = &to == &from && at.y() > source.y();  // an overlapping copy must not read its own result
    for (int i = 0; i < rows.Length(); ++i) {
        const int row = upwards ? rows.end - 1 - i : rows.first + i;
        auto* toRow = reinterpret_cast<QRgb*>(toBits + (at.y() + row) * toStride) + at.x() + columns.first;
        auto* fromRow =
            reinterpret_cast<const QRgb*>(fromBits + (source.y() + row) * fromStride) + source.x() + columns.first;
        function(toRow, fromRow, columns.Length());
    }
}

QPen ShapePen(const Pen& pen) {
    QPen result(ToQColor(pen.color), std::max(pen.width, 1));
    result.setCapStyle(Qt::FlatCap);
    result.setJoinStyle(Qt::MiterJoin);
    if (pen.style == PenStyle::Solid) return result;
    const DashPattern& pattern = Patterns[static_cast<int>(pen.style)];
    QList<qreal> dashes;
    for (int length : pattern.lengths)
        if (length > 0) dashes.append(static_cast<qreal>(length) / result.widthF());
    result.setDashPattern(dashes);
    return result;
}

// Draws the outline of a round shape; gaps that are opaque are drawn black first.
template <class DrawFunction>
void DrawOutline(QPainter& painter, const Pen& pen, DrawFunction draw) {
    painter.setBrush(Qt::NoBrush);
    if (pen.style != PenStyle::Solid && pen.opaqueGaps) {
        painter.setPen(ShapePen(Pen{Rgb(0, 0, 0), pen.width}));
        draw();
    }
    painter.setPen(ShapePen(pen));
    draw();
}

// Angles as QPainter takes them: sixteenths of a degree, counter-clockwise, measured on the circle that the ellipse was
// stretched from.
struct ArcAngles {
    int start;
    int span;

    ArcAngles(const QRect& rect, QPoint from, QPoint to) {
        start = AngleOf(rect, from);
        span = AngleOf(rect, to) - start;
        if (span <= 0) span += 360 * 16;
    }
    static int AngleOf(const QRect& rect, QPoint p) {
        const double x = (p.x() - rect.x() - rect.width() / 2.0) / std::max(rect.width(), 1);
        const double y = (p.y() - rect.y() - rect.height() / 2.0) / std::max(rect.height(), 1);
        return static_cast<int>(std::lround(std::atan2(-y, x) * 180 / Pi * 16));
    }
};

}  // namespace

void Surface::Create(int width, int height, ColorRef color) {
    if (width < 1 || height < 1) {
        m_image = QImage();
        return;
    }
    if (m_image.size() != QSize(width, height)) m_image = QImage(width, height, QImage::Format_RGB32);
    m_image.fill(ToQRgb(color));
}

ColorRef Surface::GetPixel(int x, int y) const {
    if (!m_image.valid(x, y)) return 0;
    const QRgb pixel = reinterpret_cast<const QRgb*>(m_image.constScanLine(y))[x];
    return Rgb(qRed(pixel), qGreen(pixel), qBlue(pixel));
}

void Surface::SetPixel(int x, int y, ColorRef color) {
    if (m_image.valid(x, y)) reinterpret_cast<QRgb*>(m_image.scanLine(y))[x] = ToQRgb(color);
}

void Surface::FillRect(const QRect& rect, ColorRef color) {
    const QRect inside = rect & Rect();
    const QRgb pixel = ToQRgb(color);
    for (int y = inside.top(); y <= inside.bottom(); ++y)
        std::fill_n(reinterpret_cast<QRgb*>(m_image.scanLine(y)) + inside.left(), inside.width(), pixel);
}

void Surface::FrameRect(const QRect& rect, const Pen& pen) {
    if (rect.isEmpty()) return;
    const QPoint corners[] = {rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft(), rect.topLeft()};
    if (rect.width() == 1 || rect.height() == 1)
        FillRect(rect, pen.color);
    else
        Polyline(corners, pen);
}

void Surface::FillHatch(const QRect& rect, ColorRef color, bool falling) {
    const QRect inside = rect & Rect();
    for (int y = inside.top(); y <= inside.bottom(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(m_image.scanLine(y));
        for (int x = inside.left() + ((falling ? y - inside.left() : -y - inside.left()) & 7); x <= inside.right();
             x += 8)
            row[x] = ToQRgb(color);
    }
}

void Surface::Line(QPoint from, QPoint to, const Pen& pen) {
    if (!IsEmpty()) LineDrawer(m_image, pen).Draw(from, to);
}

void Surface::Polyline(std::span<const QPoint> points, const Pen& pen) {
    if (IsEmpty()) return;
    LineDrawer drawer(m_image, pen);
    for (size_t i = 1; i < points.size(); ++i) drawer.Draw(points[i - 1], points[i]);
}

void Surface::Polygon(std::span<const QPoint> points, const Pen* outline, const ColorRef* fill) {
    if (IsEmpty() || points.size() < 2) return;
    if (fill != nullptr) {
        QPainter painter(&m_image);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ToQColor(*fill));
        painter.drawPolygon(points.data(), static_cast<int>(points.size()), Qt::OddEvenFill);
    }
    if (outline != nullptr) {
        LineDrawer drawer(m_image, *outline);
        for (size_t i = 1; i < points.size(); ++i) drawer.Draw(points[i - 1], points[i]);
        drawer.Draw(points.back(), points.front());
    }
}

void Surface::Ellipse(const QRect& rect, const Pen* outline, const ColorRef* fill) {
    if (IsEmpty() || rect.isEmpty()) return;
    QPainter painter(&m_image);
    const QRect line = rect.adjusted(0, 0, -1, -1);  // the pen reaches one pixel beyond what it is given
    if (fill != nullptr) {
        painter.setPen(outline == nullptr ? QPen(Qt::NoPen) : QPen(ToQColor(*fill)));
        painter.setBrush(ToQColor(*fill));
        painter.drawEllipse(outline == nullptr ? rect : line);
    }
    if (outline != nullptr) DrawOutline(painter, *outline, [&] { painter.drawEllipse(line); });
}

void Surface::Arc(const QRect& rect, QPoint start, QPoint end, const Pen& pen) {
    if (IsEmpty() || rect.isEmpty()) return;
    const ArcAngles angles(rect, start, end);
    QPainter painter(&m_image);
    DrawOutline(painter, pen, [&] { painter.drawArc(rect.adjusted(0, 0, -1, -1), angles.start, angles.span); });
}

void Surface::Text(QPoint anchor, const QString& text, const TextStyle& style) {
    if (IsEmpty() || text.isEmpty()) return;
    const QFontMetrics metrics(style.font);
    const int width = metrics.horizontalAdvance(text);
    const int left = style.x == TextX::Left ? 0 : style.x == TextX::Center ? -width / 2 : -width;
    int baseLine = 0;
    switch (style.y) {
        case TextY::Top:
            baseLine = metrics.ascent();
            break;
        case TextY::Middle:
            baseLine = (metrics.ascent() + metrics.descent()) / 2 - metrics.descent();
            break;
        case TextY::Baseline:
            break;
        case TextY::Bottom:
            baseLine = -metrics.descent();
            break;
    }
    QPainter painter(&m_image);
    painter.setFont(style.font);
    painter.setPen(ToQColor(style.color));
    painter.translate(anchor);
    if (style.angle != 0) painter.rotate(-style.angle);
    painter.drawText(left, baseLine, text);
}

void Surface::TextInRect(const QRect& rect, const QString& text, const TextStyle& style, bool wrap) {
    if (IsEmpty() || text.isEmpty()) return;
    constexpr int Horizontal[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    constexpr int Vertical[] = {Qt::AlignTop, Qt::AlignVCenter, Qt::AlignTop, Qt::AlignBottom};
    QPainter painter(&m_image);
    painter.setFont(style.font);
    painter.setPen(ToQColor(style.color));
    painter.setClipRect(rect);
    painter.drawText(rect,
                     Horizontal[static_cast<int>(style.x)] | Vertical[static_cast<int>(style.y)] |
                         (wrap ? int{Qt::TextWordWrap} : 0),
                     text);
}

void Surface::Copy(QPoint to, const Surface& from, const QRect& source) {
    ForEachRow(m_image, to, from.m_image, source, [](QRgb* row, const QRgb* other, int count) {
        std::memmove(row, other, static_cast<size_t>(count) * sizeof(QRgb));
    });
}

void Surface::CombineOr(QPoint to, const ByteImage& greys, const QRect& source) {
    const CopyRange columns(to.x(), Width(), source.x(), source.width(), greys.Width());
    const CopyRange rows(to.y(), Height(), source.y(), source.height(), greys.Height());
    const int count = columns.Length();
    for (int i = rows.first; i < rows.end && count > 0; ++i) {
        const uint8_t* grey = greys.Row(source.y() + i) + source.x() + columns.first;
        auto* row = reinterpret_cast<QRgb*>(m_image.scanLine(to.y() + i)) + to.x() + columns.first;
        for (int x = 0; x < count; ++x) row[x] |= grey[x] * 0x010101u;
    }
}

void Surface::CombineAnd(QPoint to, const Surface& from, const QRect& source) {
    ForEachRow(m_image, to, from.m_image, source, [](QRgb* row, const QRgb* other, int count) {
        for (int i = 0; i < count; ++i) row[i] &= other[i];
    });
}

void Surface::Stretch(const QRect& to, const Surface& from, const QRect& source) {
    if (to.isEmpty() || source.isEmpty() || from.IsEmpty()) return;
    if (&from == this) return Stretch(to, Surface(from), source);
    const QRect inside = to & Rect();
    const int step = source.width() / to.width(), rest = source.width() % to.width();
    const QRgb* lastRow = nullptr;
    int lastSource = -1;
    for (int y = inside.top(); y <= inside.bottom(); ++y) {
        const int sourceY = source.y() + static_cast<int>(int64_t{y - to.y()} * source.height() / to.height());
        if (sourceY < 0 || sourceY >= from.Height()) continue;
        auto* row = reinterpret_cast<QRgb*>(m_image.scanLine(y));
        if (sourceY == lastSource && source.x() >= 0 && source.right() < from.Width()) {
            std::copy_n(lastRow + inside.left(), inside.width(), row + inside.left());
            continue;
        }
        const auto* fromRow = reinterpret_cast<const QRgb*>(from.m_image.constScanLine(sourceY));
        const int64_t skipped = int64_t{inside.left() - to.left()} * source.width();
        int sourceX = source.x() + static_cast<int>(skipped / to.width());
        int fraction = static_cast<int>(skipped % to.width());
        for (int x = inside.left(); x <= inside.right(); ++x) {
            if (sourceX >= 0 && sourceX < from.Width()) row[x] = fromRow[sourceX];
            sourceX += step;
            fraction += rest;
            if (fraction >= to.width()) {
                fraction -= to.width();
                ++sourceX;
            }
        }
        lastRow = row;
        lastSource = sourceY;
    }
}

void Surface::ReplaceColor(ColorRef from, ColorRef to) {
    const QRgb old = ToQRgb(from), fresh = ToQRgb(to);
    for (int y = 0; y < Height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(m_image.scanLine(y));
        std::replace(row, row + Width(), old, fresh);
    }
}

void Surface::BlitIndexed(QPoint to, const ByteImage& from, const QRect& source, const Palette& palette, bool mirror,
                          bool flip) {
    const CopyRange columns(to.x(), Width(), source.x(), source.width(), from.Width(), mirror);
    const CopyRange rows(to.y(), Height(), source.y(), source.height(), from.Height(), flip);
    const int count = columns.Length();
    if (count <= 0 || rows.Length() <= 0) return;
    for (int i = rows.first; i < rows.end; ++i) {
        const uint8_t* bytes = from.Row(flip ? source.bottom() - i : source.y() + i);
        auto* row = reinterpret_cast<QRgb*>(m_image.scanLine(to.y() + i)) + to.x() + columns.first;
        if (mirror) {
            const uint8_t* last = bytes + source.right() - columns.first;
            for (int x = 0; x < count; ++x) row[x] = palette[*(last - x)];
        } else {
            const uint8_t* first = bytes + source.x() + columns.first;
            for (int x = 0; x < count; ++x) row[x] = palette[first[x]];
        }
    }
}
