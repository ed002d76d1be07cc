#include "cscan/MarkDrawing.h"

#include "ui/DialogFonts.h"

QRect PlacedMark::GetLabel() const {
    constexpr int Size = 16, WideSize = 22;
    const int width = number < 100 ? Size : WideSize;
    return {std::max(std::min(box.left(), strip.right() - width), strip.left()),
            std::max(std::min(box.top(), strip.bottom() + 1 - Size), strip.top()), width, Size};
}

void DrawMarkBox(Surface& to, const PlacedMark& mark) {
    constexpr Pen Dashes{.color = MarkerPen.color, .style = PenStyle::Dash, .opaqueGaps = true};
    if (!mark.IsVisible()) return;
    const QRect seen = mark.box & mark.strip;
    const int left = seen.left(), top = seen.top(), right = seen.right(), bottom = seen.bottom();
    if (top == mark.box.top()) to.Line({left, top}, {right + 1, top}, Dashes);
    if (bottom == mark.box.bottom()) to.Line({left, bottom}, {right + 1, bottom}, Dashes);
    if (left == mark.box.left()) to.Line({left, top}, {left, bottom + 1}, Dashes);
    if (right == mark.box.right()) to.Line({right, top}, {right, bottom + 1}, Dashes);
}

void DrawMarkLabel(Surface& to, const PlacedMark& mark) {
    if (!mark.IsVisible()) return;
    const QRect label = mark.GetLabel();
    to.FillRect(label, Rgb(94, 0, 0));
    to.FrameRect(label, {Rgb(255, 0, 0)});
    to.Text({label.left() + label.width() / 2, label.top() + label.height() / 2}, QString::number(mark.number),
            {.font = DialogFont(), .color = Rgb(255, 255, 255), .x = TextX::Center, .y = TextY::Middle});
}
