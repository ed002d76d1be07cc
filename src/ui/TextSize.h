// How much room one line of text takes: for labels that are placed by their size, column widths and report pages. With
// a device (a printer) in its units, else in pixels.
#pragma once

#include <QFontMetricsF>
#include <QString>

struct TextMetrics {
    double width = 0;     // blanks at the end included
    double height = 0;    // of any text in that font
    double baseLine = 0;  // from the top
};

inline TextMetrics MeasureTextMetrics(const QString& text, const QFont& font, QPaintDevice* device = nullptr) {
    const QFontMetricsF metrics = device ? QFontMetricsF(font, device) : QFontMetricsF(font);
    return {metrics.horizontalAdvance(text), metrics.height(), metrics.height() - metrics.descent()};
}

// The rectangle of the text alone, drawn from (0, 0).
inline QRectF MeasureText(const QString& text, const QFont& font, QPaintDevice* device = nullptr) {
    QString visible = text;
    while (visible.endsWith(u' ')) visible.chop(1);
    const TextMetrics size = MeasureTextMetrics(visible, font, device);
    return QRectF(0, 0, size.width, size.height);
}
