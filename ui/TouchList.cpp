#include "ui/TouchList.h"

#include <QAbstractItemView>
#include <QProxyStyle>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include "ui/TouchStyle.h"

namespace {

constexpr int RowHeight = 28;
constexpr int ScrollBarWidth = 28;
constexpr ColorRef ThumbColor = Rgb(150, 175, 215);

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
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        if (metric == PM_ScrollBarExtent) return ScrollBarWidth;
        if (metric == PM_ScrollBarSliderMin) return 2 * ScrollBarWidth;
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
};

}  // namespace

void MakeTouchable(QAbstractItemView& view) {
    auto* style = new FingerStyle;
    style->setParent(&view);
    view.setStyle(style);
    QPalette colors = view.palette();
    colors.setColor(QPalette::Button, ToQColor(ThumbColor));  // stands out in daylight
    for (QScrollBar* bar : {view.verticalScrollBar(), view.horizontalScrollBar()}) {
        bar->setStyle(style);
        bar->setPalette(colors);
    }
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
