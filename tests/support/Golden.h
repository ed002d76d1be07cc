// Compares a picture with the one stored under its name in the test's folder. A difference leaves the new picture in
// the temporary folder and names it; with KVORL_NEW_PICTURES set, the stored pictures are written instead (look at
// them).
#pragma once

#include <gtest/gtest.h>

#include <QImage>

#include "tests/support/TestHome.h"

inline testing::AssertionResult MatchesGolden(const QImage& picture, const QString& folder, const QString& name) {
    const QImage actual = picture.convertToFormat(QImage::Format_RGB32);
    const QString stored = folder + "/" + name + ".png";
    if (qEnvironmentVariableIsSet("KVORL_NEW_PICTURES")) {
        return actual.save(stored) ? testing::AssertionFailure() << "wrote " << stored.toStdString() << ", run again"
                                   : testing::AssertionFailure() << "cannot write " << stored.toStdString();
    }
    const QImage expected = QImage(stored).convertToFormat(QImage::Format_RGB32);
    int differences = 0;
    QPoint first;
    if (expected.size() == actual.size()) {
        for (int y = 0; y < actual.height(); ++y) {
            for (int x = 0; x < actual.width(); ++x)
                if (actual.pixel(x, y) != expected.pixel(x, y) && differences++ == 0) first = QPoint(x, y);
        }
        if (differences == 0) return testing::AssertionSuccess();
    }
    const QString left = TestHome::KeptFolder() + "/" + name + "-actual.png";
    actual.save(left);
    return testing::AssertionFailure() << name.toStdString() << ": " << differences << " pixels differ, the first at ("
                                       << first.x() << ", " << first.y() << "), sizes " << expected.width() << " x "
                                       << expected.height() << " and " << actual.width() << " x " << actual.height()
                                       << "; see " << left.toStdString();
}
