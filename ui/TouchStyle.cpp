#include "ui/TouchStyle.h"

#include <QFontMetrics>
#include <algorithm>
#include <array>

#include "base/LDBReader.h"
#include "base/Numbers.h"

namespace {

constexpr int CornerRadius = 3;
constexpr int Inset = 3;  // between the border and the caption
constexpr int IconGap = 4;

struct FaceColors {
    ColorRef top, bottom, border, text;
    int borderWidth;
};

const FaceColors& ColorsOf(TouchFace face) {
    static const FaceColors colors[] = {
        {Rgb(250, 252, 255), Rgb(190, 210, 235), TouchStyle::Border, TouchStyle::Navy, 1},
        {Rgb(150, 175, 215), Rgb(205, 222, 245), TouchStyle::Navy, TouchStyle::Navy, 2},
        {TouchStyle::DisabledFace, TouchStyle::DisabledFace, Rgb(185, 192, 204), TouchStyle::DisabledText, 1},
        {TouchStyle::Navy, TouchStyle::Navy, TouchStyle::Navy, TouchStyle::Yellow, 1},
        {Rgb(255, 255, 0), Rgb(240, 215, 0), TouchStyle::Border, TouchStyle::Navy, 1},
        {TouchStyle::DisabledChoice, TouchStyle::DisabledChoice, TouchStyle::DisabledChoice, TouchStyle::White, 1},
        {Rgb(250, 252, 255), Rgb(190, 210, 235), TouchStyle::Navy, TouchStyle::Navy, 2},
        {Rgb(255, 255, 0), Rgb(240, 215, 0), TouchStyle::Navy, TouchStyle::Navy, 3},
    };
    return colors[static_cast<int>(face)];
}

// A caption broken into lines, with its icon beside or above it.
struct CaptionLayout {
    QFont font;
    QStringList lines;
    bool above = false;
    bool complete = false;
};

int LineHeight(const QFontMetrics& metrics) {
    return metrics.ascent() + metrics.descent();
}

// Breaks at blanks and line ends into at most `maxLines` lines; `complete` is false when something was cut off.
QStringList WrapText(const QString& text, const QFont& font, int width, int maxLines, bool& complete) {
    const QFontMetrics metrics(font);
    QStringList lines;
    complete = true;
    const auto fits = [&](const QString& line) { return metrics.horizontalAdvance(line) <= width; };
    const QStringList paragraphs = text.split('\n');
    for (qsizetype p = 0; p < paragraphs.size(); ++p) {
        QString rest = paragraphs[p].simplified();
        do {
            qsizetype end = rest.size();
            if (!fits(rest)) {
                end = rest.lastIndexOf(' ', -1);
                while (end > 0 && !fits(rest.left(end))) end = rest.lastIndexOf(' ', end - 1);
            }
            const bool lastLine = lines.size() + 1 == maxLines;
            const bool more = end < rest.size() || p + 1 < paragraphs.size();
            if (end <= 0 && !rest.isEmpty()) end = std::max<qsizetype>(rest.indexOf(' '), -1);  // one word too long
            if (end < 0) end = rest.size();
            if ((lastLine && more) || !fits(rest.left(end))) {
                complete = false;
                lines += metrics.elidedText(lastLine ? rest : rest.left(end), Qt::ElideRight, width);
            } else {
                lines += rest.left(end);
            }
            rest = rest.mid(end).trimmed();
            if (lastLine) return lines;
        } while (!rest.isEmpty());
    }
    return lines;
}

// Cuts words that are longer than a line between two letters.
QString CutLongWords(const QString& text, const QFontMetrics& metrics, int width) {
    constexpr int ShortestPart = 3;
    QStringList words = text.split(' ');
    for (QString& word : words) {
        for (qsizetype start = 0; metrics.horizontalAdvance(word.mid(start)) > width;) {
            const auto canCut = [&](qsizetype at) {
                return word[at - 1].isLetter() && word[at].isLetter() &&
                       metrics.horizontalAdvance(word.mid(start, at - start) + '-') <= width;
            };
            qsizetype at = word.size() - ShortestPart;
            while (at >= start + ShortestPart && !canCut(at)) --at;
            if (at < start + ShortestPart) break;
            word.insert(at, "- ");
            start = at + 2;
        }
    }
    return words.join(' ');
}

struct LayoutTry {
    double scale;
    int maxLines;
    bool cutWords;
};

CaptionLayout TryLayout(const TouchCaption& caption, const LayoutTry& how, QSize area, bool above) {
    const QFont font = TouchStyle::Font(caption.points * how.scale);
    CaptionLayout layout{font, {}, above, false};
    if (!caption.icon.isNull()) {
        if (above)
            area.rheight() -= caption.iconSize.height() + 1;
        else
            area.rwidth() -= caption.iconSize.width() + IconGap;
    }
    const int fitting = std::max(area.height() / LineHeight(QFontMetrics(font)), above ? 0 : 1);
    if (fitting == 0 || area.width() <= 0) return layout;
    const QString text = how.cutWords ? CutLongWords(caption.text, QFontMetrics(font), area.width()) : caption.text;
    layout.lines = WrapText(text, font, area.width(), std::min(fitting, how.maxLines), layout.complete);
    return layout;
}

// One line before several, full size before a slightly smaller one, whole words before cut ones, each with the
// preferred side of the icon before the other. When nothing holds the whole caption, the layout that shows most of it.
CaptionLayout FindLayout(const TouchCaption& caption, QSize area) {
    constexpr int Several = 9;
    constexpr LayoutTry Tries[] = {
        {1, 1, false}, {1, Several, false}, {0.9, 1, false}, {0.9, Several, false}, {0.9, Several, true}};
    CaptionLayout best;
    qsizetype mostShown = 0;
    for (const LayoutTry& how : Tries) {
        for (const bool above : {caption.iconAbove, !caption.iconAbove}) {
            if (caption.icon.isNull() && above) continue;
            CaptionLayout layout = TryLayout(caption, how, area, above);
            if (layout.complete) return layout;
            const qsizetype shown = layout.lines.join(QString()).size();
            if (shown <= mostShown) continue;
            mostShown = shown;
            best = std::move(layout);
        }
    }
    return best;
}

// Where the icon lies. Cuts the area down to what is left for the text.
QRect PlaceIcon(const TouchCaption& caption, const CaptionLayout& layout, QRect& area) {
    QRect icon(QPoint(0, 0), caption.iconSize);
    icon.moveCenter(area.center());
    if (layout.lines.isEmpty()) return icon;
    const QFontMetrics metrics(layout.font);
    if (layout.above) {
        // Lies as if icon and text were one thing in the middle of the button.
        const int textHeight = LineHeight(metrics) * static_cast<int>(layout.lines.size());
        const int gap = std::clamp((area.height() - icon.height() - textHeight) / 3, 1, 10);
        icon.moveTop(area.top() + (area.height() - icon.height() - gap - textHeight) / 2);
        area.setTop(icon.bottom() + 1 + gap);
        area.setHeight(textHeight);
    } else {
        int textWidth = 0;
        for (const QString& line : layout.lines) textWidth = std::max(textWidth, metrics.horizontalAdvance(line));
        icon.moveLeft(area.left() + std::max((area.width() - icon.width() - IconGap - textWidth) / 2, 0));
        area.setLeft(icon.right() + 1 + IconGap);
        area.setWidth(std::min(area.width(), textWidth));
    }
    return icon;
}

void DrawLines(QPainter& painter, const QRect& rect, const CaptionLayout& layout, int alignment) {
    const int height = LineHeight(QFontMetrics(layout.font));
    int y = rect.top() + (rect.height() - height * static_cast<int>(layout.lines.size())) / 2;
    for (const QString& line : layout.lines) {
        painter.drawText(QRect(rect.left(), y, rect.width(), height), alignment | Qt::AlignVCenter | Qt::TextDontClip,
                         line);
        y += height;
    }
}

}  // namespace

QString TouchStyle::FontFamily(int index) {
    const QString family = LanguageDatabase().FontFamily(index >= 0 && index <= 2 ? index : 0);
    return family.isEmpty() ? QStringLiteral("Liberation Sans") : family;
}

QFont TouchStyle::Font(double points, bool bold, int family) {
    QFont font(FontFamily(family));
    font.setPixelSize(std::max(RoundHalfAway(points * 96 / 72), 1));
    font.setBold(bold);
    return font;
}

TouchFace TouchStyle::ChoiceFace(bool enabled, bool selected) {
    if (enabled) return selected ? TouchFace::Selected : TouchFace::Normal;
    return selected ? TouchFace::DisabledSelected : TouchFace::Disabled;
}

ColorRef TouchStyle::TextColor(TouchFace face) {
    return ColorsOf(face).text;
}

void TouchStyle::DrawFace(QPainter& painter, const QRect& rect, TouchFace face, bool joined) {
    const FaceColors& colors = ColorsOf(face);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing, !joined);
    QLinearGradient fill(rect.topLeft(), rect.bottomLeft());
    fill.setColorAt(0, ToQColor(colors.top));
    fill.setColorAt(1, ToQColor(colors.bottom));
    painter.setBrush(fill);
    if (joined) {
        painter.setPen(ToQColor(colors.border));
        painter.drawRect(rect.adjusted(0, 0, -1, -1));
    } else {
        const double half = colors.borderWidth / 2.0;
        painter.setPen(QPen(ToQColor(colors.border), colors.borderWidth));
        painter.drawRoundedRect(QRectF(rect).adjusted(half, half, -half, -half), CornerRadius, CornerRadius);
    }
    painter.restore();
}

void TouchStyle::DrawCaption(QPainter& painter, const QRect& rect, const TouchCaption& caption, TouchFace face) {
    const int insetY = rect.height() < 28 ? 1 : Inset;
    QRect area = rect.adjusted(Inset, insetY, -Inset, -insetY);
    if (area.isEmpty()) return;
    const CaptionLayout layout = caption.text.isEmpty() ? CaptionLayout() : FindLayout(caption, area.size());
    if (face == TouchFace::Pressed) area.translate(1, 1);

    painter.save();
    painter.setClipRect(rect.adjusted(1, 1, -1, -1), Qt::IntersectClip);
    painter.setFont(layout.font);
    painter.setPen(ToQColor(TextColor(face)));
    if (!caption.icon.isNull()) {
        const QRect icon = PlaceIcon(caption, layout, area);
        painter.setOpacity(face == TouchFace::Disabled ? 0.4 : 1);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawPixmap(icon, caption.icon);
        painter.setOpacity(1);
    }
    DrawLines(painter, area, layout, Qt::AlignHCenter);
    painter.restore();
}

void TouchStyle::DrawArrow(QPainter& painter, const QRect& rect, ArrowDirection direction, TouchFace face) {
    // Twice as long at its base as it is high, at most 12 pixels high.
    const bool vertical = direction == ArrowDirection::Up || direction == ArrowDirection::Down;
    const int across = vertical ? rect.width() : rect.height();
    const int along = vertical ? rect.height() : rect.width();
    const double size = std::clamp(std::min(across / 2.0, along * 1.0) * 0.62, 3.0, 12.0);
    std::array<QPointF, 3> points = {QPointF(-size, -size / 2), QPointF(size, -size / 2), QPointF(0, size / 2)};
    constexpr double Angles[] = {90, 180, 270, 0};

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(rect).center());
    painter.rotate(Angles[static_cast<int>(direction)]);
    painter.setPen(Qt::NoPen);
    painter.setBrush(ToQColor(TextColor(face)));
    painter.drawPolygon(points.data(), static_cast<int>(points.size()));
    painter.restore();
}

void TouchStyle::DrawTick(QPainter& painter, const QRect& rect, ColorRef color) {
    constexpr QPointF Tick[] = {{-5, 0}, {-1.5, 4}, {5, -4.5}};
    const double scale = std::min(std::min(rect.width(), rect.height()) / 20.0, 1.0);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ToQColor(color), 2.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.translate(QRectF(rect).center());
    painter.scale(scale, scale);
    painter.drawPolyline(Tick, static_cast<int>(std::size(Tick)));
    painter.restore();
}

void TouchStyle::DrawMark(QPainter& painter, const QRect& rect, MarkShape shape, bool checked, TouchFace face) {
    const ColorRef sign = face == TouchFace::Disabled ? DisabledChoice : Navy;
    const QRectF outline = QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(ToQColor(ColorsOf(face).border));
    painter.setBrush(ToQColor(face == TouchFace::Normal ? White : ColorsOf(face).bottom));
    if (shape == MarkShape::Box) {
        painter.drawRoundedRect(outline, CornerRadius, CornerRadius);
        if (checked) DrawTick(painter, rect, sign);
    } else {
        painter.drawEllipse(outline);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ToQColor(sign));
        if (checked) painter.drawEllipse(outline.center(), rect.width() * 0.28, rect.height() * 0.28);
    }
    painter.restore();
}

// The dark outline keeps a white thumb visible on the light track; the grip shows that it can be dragged.
void TouchStyle::DrawThumb(QPainter& painter, const QRect& rect, ColorRef color, bool vertical) {
    const QRect thumb = rect.adjusted(1, 1, -1, -1);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(40, 40, 60), 1));
    painter.setBrush(ToQColor(color));
    painter.drawRoundedRect(QRectF(thumb).adjusted(0.5, 0.5, -0.5, -0.5), CornerRadius, CornerRadius);
    painter.setRenderHint(QPainter::Antialiasing, false);
    const int half = std::min(thumb.width(), thumb.height()) / 4;
    const QPoint across = vertical ? QPoint(half, 0) : QPoint(0, half);
    for (const int offset : {-4, 0, 4}) {
        const QPoint middle = thumb.center() + (vertical ? QPoint(0, offset) : QPoint(offset, 0));
        painter.drawLine(middle - across, middle + across);
    }
    painter.restore();
}

void TouchStyle::DrawFocus(QPainter& painter, const QRect& rect) {
    painter.save();
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(ToQColor(Navy), 1, Qt::DotLine));
    painter.drawRect(rect.adjusted(3, 3, -4, -4));
    painter.restore();
}

void TouchStyle::DrawScale(QPainter& painter, const QRect& ticks, int textTop,
                           const std::function<QString(double place)>& textAt) {
    constexpr int Steps = 12;
    constexpr int TextWidth = 50, TextHeight = 14;
    painter.setFont(Font(8, false));
    painter.setPen(ToQColor(Navy));
    for (int i = 0; i <= Steps; ++i) {
        const int x = ticks.left() + i * (ticks.width() - 1) / Steps;
        painter.drawLine(x, ticks.top(), x, ticks.bottom());
        painter.drawText(QRect(x - TextWidth / 2, textTop, TextWidth, TextHeight), Qt::AlignCenter,
                         textAt(static_cast<double>(i) / Steps));
    }
}
