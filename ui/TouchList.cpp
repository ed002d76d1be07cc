#include "ui/TouchList.h"

#include <QAbstractItemView>
#include <QProxyStyle>
#include <QScrollBar>
#include <QStyleOptionSlider>
#include <QStyledItemDelegate>

#include "ui/TouchStyle.h"

namespace {

constexpr int RowHeight = 28;
constexpr int ScrollBarWidth = 28;

class HighRows : public QStyledItemDelegate {
 public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        return {QStyledItemDelegate::sizeHint(option, index).width(), RowHeight};
    }
};

class FingerStyle : public QProxyStyle {
 public:
    FingerStyle() : QProxyStyle("Fusion") {}
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override {
        // The triangle beside a selected folder would be dark on dark.
        if (hint == SH_ItemView_ShowDecorationSelected) return 0;
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override {
        if (control != CC_ScrollBar) return QProxyStyle::drawComplexControl(control, option, painter, widget);
        DrawScrollBar(*painter, *static_cast<const QStyleOptionSlider*>(option), widget);
    }
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        if (metric == PM_ScrollBarExtent) return ScrollBarWidth;
        if (metric == PM_ScrollBarSliderMin) return 2 * ScrollBarWidth;
        return QProxyStyle::pixelMetric(metric, option, widget);
    }

 private:
    // As the program's own scroll bars.
    void DrawScrollBar(QPainter& painter, const QStyleOptionSlider& bar, const QWidget* widget) const {
        const bool vertical = bar.orientation == Qt::Vertical;
        const auto part = [&](SubControl which) { return subControlRect(CC_ScrollBar, &bar, which, widget); };
        const auto drawArrow = [&](SubControl which, ArrowDirection direction) {
            const bool held = (bar.state & State_Sunken) && (bar.activeSubControls & which);
            const TouchFace face = held ? TouchFace::Pressed : TouchFace::Normal;
            TouchStyle::DrawFace(painter, part(which), face);
            TouchStyle::DrawArrow(painter, part(which), direction, face);
        };
        painter.fillRect(bar.rect, ToQColor(TouchStyle::Track));
        drawArrow(SC_ScrollBarSubLine, vertical ? ArrowDirection::Up : ArrowDirection::Left);
        drawArrow(SC_ScrollBarAddLine, vertical ? ArrowDirection::Down : ArrowDirection::Right);
        if (bar.maximum > bar.minimum)
            TouchStyle::DrawThumb(painter, part(SC_ScrollBarSlider), TouchStyle::Thumb, vertical);
    }
};

}  // namespace

void MakeTouchable(QAbstractItemView& view) {
    auto* style = new FingerStyle;
    style->setParent(&view);
    view.setStyle(style);
    for (QScrollBar* bar : {view.verticalScrollBar(), view.horizontalScrollBar()}) bar->setStyle(style);
    view.setItemDelegate(new HighRows(&view));
    view.setFont(TouchStyle::Font(9, false));
    QPalette palette = view.palette();
    palette.setColor(QPalette::Highlight, ToQColor(TouchStyle::Navy));
    palette.setColor(QPalette::HighlightedText, ToQColor(TouchStyle::Yellow));
    view.setPalette(palette);
}

CTouchList::CTouchList(bool checkBoxes) : CListCtrl(checkBoxes) {
    MakeTouchable(*static_cast<QAbstractItemView*>(Inner()));
}
