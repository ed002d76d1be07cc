#include "ui/TouchList.h"

#include <QAbstractItemView>
#include <QProxyStyle>
#include <QScrollBar>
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

class WideBars : public QProxyStyle {
 public:
    WideBars() : QProxyStyle("Fusion") {}
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        if (metric == PM_ScrollBarExtent) return ScrollBarWidth;
        if (metric == PM_ScrollBarSliderMin) return 2 * ScrollBarWidth;
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
};

}  // namespace

void MakeTouchable(QAbstractItemView& view) {
    auto* bars = new WideBars;
    bars->setParent(&view);
    view.verticalScrollBar()->setStyle(bars);
    view.setItemDelegate(new HighRows(&view));
    view.setFont(TouchStyle::Font(9, false));
}

CTouchList::CTouchList(bool checkBoxes) : CListCtrl(checkBoxes) {
    MakeTouchable(*static_cast<QAbstractItemView*>(Inner()));
}
