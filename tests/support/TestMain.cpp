#include <gtest/gtest.h>

#include <QApplication>
#include <QFontDatabase>
#include <clocale>
#include <cstdio>
#include <string_view>

#include "tests/support/TestHome.h"

namespace {
bool OnlyLists(int argc, char** argv) {
    for (int i = 1; i < argc; ++i)
        if (std::string_view(argv[i]).starts_with("--gtest_list_tests")) return true;
    return false;
}

// Pictures agree between machines only with one font and without scaling.
bool FixLook(QApplication& application) {
    const QString family = QStringLiteral("Liberation Sans");
    if (!QFontDatabase::hasFamily(family)) {
        std::fputs("The font family Liberation Sans is missing (package fonts-liberation).\n", stderr);
        return false;
    }
    QFont font(family);
    font.setPixelSize(11);
    application.setFont(font);
    return true;
}
}  // namespace

int main(int argc, char** argv) {
    const bool onlyLists = OnlyLists(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    if (onlyLists) return RUN_ALL_TESTS();

    qputenv("QT_ENABLE_HIGHDPI_SCALING", "0");
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM") && !qEnvironmentVariableIsSet("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    if (!FixLook(application)) return 1;

    testing::UnitTest::GetInstance()->listeners().Append(new TestHome);
    return RUN_ALL_TESTS();
}
