#include "defects/DefectDrawing.h"

#include "cscan/LevelImage.h"
#include "ui/DialogFonts.h"

namespace {

constexpr int LabelSize = 16, DigitWidth = 6;

// The same shares as in the pictures.
int PixelsOfCells(int cells, int cellCount, int pixels) {
    return GetShareEnd(pixels, cellCount, cells - 1);
}

void DrawLabels(Surface& to, std::span<const DEFECT_RECORD* const> defects, bool selected, const MapAxes& axes) {
    const QColor fill = selected ? QColor(0, 94, 0) : QColor(94, 0, 0);
    const QColor frame = selected ? Qt::green : Qt::red;
    QFont font = DialogFont();
    font.setStyleStrategy(QFont::NoAntialias);
    QPainter painter(&to.Image());
    painter.setFont(font);
    painter.setPen(Qt::white);
    for (const DEFECT_RECORD* defect : defects)
        for (const Band band : GetShownBands(axes)) {
            const QRect label = PlaceLabel(*defect, band, axes);
            const QString number = QString::number(defect->number);
            painter.fillRect(label, frame);
            painter.fillRect(label.adjusted(1, 1, -1, -1), fill);
            painter.drawText(label.x() + (label.width() - DigitWidth * int(number.size())) / 2, label.bottom() - 3,
                             number);
        }
}

}  // namespace

std::span<const Band> GetShownBands(const MapAxes& axes) {
    static constexpr std::array Both{Band::Top, Band::Side};
    return std::span(Both).subspan(axes.ShowsTop() ? 0 : 1, axes.page == MapPage::Both ? 2 : 1);
}

QRect PlaceBox(const CellBox& box, Band band, const MapAxes& axes) {
    const CScanVolume& volume = *axes.volume;
    const auto xOf = [&](int position) {
        const bool isEnd = position >= volume.positionCount;
        return axes.XOfLength(isEnd ? double(volume.scanLength) : position * double(volume.scanStep));
    };
    const QRect& rect = RectOf(band, axes);
    const int from = xOf(box.lengthFrom), to = xOf(box.lengthTo);
    const int first = band == Band::Top
                          ? rect.height() - PixelsOfCells(box.widthTo, volume.indexCellCount, rect.height())
                          : PixelsOfCells(box.depthFrom, volume.depthCellCount, rect.height());
    const int end = band == Band::Top
                        ? rect.height() - PixelsOfCells(box.widthFrom, volume.indexCellCount, rect.height())
                        : PixelsOfCells(box.depthTo, volume.depthCellCount, rect.height());
    // Where cells share a pixel, a box keeps one.
    const int left = from == to && from == rect.right() + 1 ? from - 1 : std::min(from, to);
    const QRect placed(left, rect.y() + std::min(first, rect.height() - 1), std::max(std::abs(to - from), 1),
                       std::max(end - first, 1));
    return placed.intersects(rect) ? placed : QRect();
}

QRect PlaceLabel(const DEFECT_RECORD& defect, Band band, const MapAxes& axes) {
    const QRect box = PlaceBox(defect.box, band, axes);
    if (box.isEmpty()) return {};
    int width = LabelSize;
    for (int rest = defect.number; rest >= 100; rest /= 10) width += DigitWidth;
    const QRect& rect = RectOf(band, axes);
    const bool showsRightOnly = box.left() < rect.left() && box.right() <= rect.right();
    const int x = showsRightOnly ? box.right() + 1 - width : box.left();
    return {std::max(std::min(x, rect.right() + 1 - width), rect.left()),
            std::min(box.top(), rect.bottom() + 1 - LabelSize), width, LabelSize};
}

void DrawBox(Surface& to, const CellBox& box, Band band, const MapAxes& axes, const Pen& pen) {
    const QRect placed = PlaceBox(box, band, axes);
    if (placed.isEmpty()) return;
    const QRect outline = placed.adjusted(-1, -1, 1, 1);
    const QRect seen = outline & RectOf(band, axes).adjusted(-1, -1, 1, 1);
    for (const int y : {seen.top(), seen.bottom()}) to.Line({seen.left(), y}, {seen.right() + 1, y}, pen);
    for (const int x : {outline.left(), outline.right()})
        if (x >= seen.left() && x <= seen.right()) to.Line({x, seen.top()}, {x, seen.bottom() + 1}, pen);
}

void DrawDefects(Surface& to, const DefectList& defects, int selected, const MapAxes& axes, const DefectLook& look) {
    for (const bool onTop : {false, true}) {
        std::vector<const DEFECT_RECORD*> inSight;
        for (const DEFECT_RECORD& defect : defects) {
            if ((defect.number == selected) != onTop || PlaceBox(defect.box, Band::Top, axes).isEmpty()) continue;
            inSight.push_back(&defect);
            for (const Band band : GetShownBands(axes)) DrawBox(to, defect.box, band, axes, look.GetPen(onTop));
        }
        if (look.labels) DrawLabels(to, inSight, onTop, axes);
    }
}

double ChooseRulerStep(double shownLength, bool inch) {
    struct Step {
        double upTo, step;
    };
    static constexpr Step Metric[] = {{100, 10},   {200, 25},   {550, 50},    {1000, 100},
                                      {2000, 200}, {5000, 500}, {10000, 1000}};
    static constexpr Step Inches[] = {{8, 1}, {20, 2}, {40, 4}, {80, 8}, {200, 20}, {400, 40}};
    for (const Step& row : inch ? std::span<const Step>(Inches) : std::span<const Step>(Metric))
        if (shownLength <= row.upTo) return row.step;
    return inch ? 80 : 2000;
}
