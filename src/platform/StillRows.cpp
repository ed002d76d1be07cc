#include "platform/StillRows.h"

#include <QAbstractItemView>
#include <QScrollBar>

void KeepRowsInPlace(QAbstractItemView& list) {
    QScrollBar* const bar = list.verticalScrollBar();
    // This is told before the bar moves into its new range. Where no row would be left in sight, it may.
    QObject::connect(bar, &QScrollBar::rangeChanged, &list, [bar, &list](int, int last) {
        if (bar->value() > last && list.indexAt({0, 0}).isValid()) bar->setMaximum(bar->value());
    });
}
