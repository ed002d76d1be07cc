#include "cscan/StripCaption.h"

#include "ui/TouchStyle.h"

namespace {

constexpr int MostPoints = 9, LeastPoints = 6;

struct FittedText {
    QFont font;
    QStringList lines;
    bool isCut = false;
};

// The first of the forms that fits in the largest font that any of them fits in. `room`: along and across the lines.
FittedText FitText(const std::vector<QStringList>& forms, QSize room, int points) {
    for (;; --points) {
        const QFont font = TouchStyle::Font(points, false);
        const QFontMetrics metrics(font);
        const auto isShort = [&](const QString& line) { return metrics.horizontalAdvance(line) <= room.width(); };
        QStringList most = {forms.front().join(QStringLiteral(" - "))};
        for (const QStringList& lines : forms) {
            if (lines.size() * metrics.height() > room.height()) continue;
            if (std::ranges::all_of(lines, isShort)) return {font, lines};
            if (lines.size() > most.size()) most = lines;
        }
        if (points > LeastPoints) continue;
        for (QString& line : most) line = metrics.elidedText(line, Qt::ElideRight, room.width());
        return {font, most, true};
    }
}

}  // namespace

void DrawStripCaption(Surface& to, const QRect& room, const QStringList& parts, bool selected) {
    constexpr int LevelHeight = 29;  // of a caption that isn't turned
    const QRect low = room.adjusted(0, std::max(room.height() - LevelHeight, 0), 0, 0);
    const std::vector<QStringList> forms{{parts.join(QStringLiteral(" - "))},
                                         parts.size() == 1 ? parts.front().split(u' ') : parts};
    const FittedText level = FitText(forms, {low.width() - 2, low.height()}, MostPoints);
    const FittedText upright = FitText(forms, {room.height() - 4, room.width()}, MostPoints);
    const bool turned =
        room.width() < room.height() && (level.isCut || upright.font.pixelSize() > level.font.pixelSize());

    const FittedText& text = turned ? upright : level;
    const QRect& field = turned ? room : low;
    if (selected) to.FillRect(field, Rgb(255, 0, 0));
    const TextStyle style{.font = text.font,
                          .color = selected ? Rgb(255, 255, 0) : Rgb(0, 0, 80),
                          .x = turned ? TextX::Left : TextX::Center,
                          .angle = turned ? 90. : 0.,
                          .smooth = true};
    const int step = QFontMetrics(text.font).height(), across = int(text.lines.size()) * step;
    QPoint anchor = turned ? QPoint(field.left() + (field.width() - across) / 2, field.bottom() - 1)
                           : QPoint(field.left() + field.width() / 2, field.top() + (field.height() - across) / 2);
    for (const QString& line : text.lines) {
        to.Text(anchor, line, style);
        anchor += turned ? QPoint(step, 0) : QPoint(0, step);
    }
}

void COverlapCheckBox::OnPaint(QPainter& painter) {
    constexpr int MarkSize = 20, MarkTop = 4;
    const QRect client = ClientRect(), below = client.adjusted(0, MarkTop + MarkSize, 0, 0);
    const TouchFace face = !IsEnabledSelf() ? TouchFace::Disabled
                           : IsPressed()    ? TouchFace::Pressed
                                            : TouchFace::Normal;
    painter.fillRect(client, ToQColor(HouseColor::Caption));
    TouchStyle::DrawMark(painter, {(client.width() - MarkSize) / 2, MarkTop, MarkSize, MarkSize}, MarkShape::Box,
                         IsChecked(), face);
    const FittedText text = FitText({{GetText()}}, below.size(), MostPoints - 1);
    painter.setFont(text.font);
    painter.setPen(ToQColor(IsEnabledSelf() ? HouseColor::Label : TouchStyle::DisabledText));
    painter.drawText(below, Qt::AlignCenter, text.lines.front());
}
