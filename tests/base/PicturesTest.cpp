#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QGuiApplication>
#include <QSvgRenderer>

namespace {
struct Kind {
    const char* folder;
    std::vector<int> numbers;
};

const Kind kinds[] = {
    {"icons",
     {128, 162, 163, 177, 181, 182, 185, 187, 188, 189, 191, 192, 194, 195, 196, 202, 209, 213, 214, 215, 216, 217,
      218, 219, 220, 226, 227, 230, 232, 234, 240, 244, 246, 255, 282, 284, 285, 286, 287, 288, 289, 290, 291, 292,
      293, 294, 295, 296, 297, 305, 310, 311, 322, 329, 400, 401, 402, 403, 404, 405, 406, 407, 408, 409, 410, 411}},
    {"bitmaps", {208, 210, 211, 212, 229, 279, 299, 300, 301, 302, 303, 323, 324, 325}},
    {"cursors", {164, 165, 166, 183, 257, 258, 325, 327}},
};

int InkedPixels(QSvgRenderer& renderer) {
    QImage image(renderer.defaultSize(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    renderer.render(&painter);
    painter.end();
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) count += qAlpha(image.pixel(x, y)) > 128;
    return count;
}
}  // namespace

TEST(Pictures, EveryNumberInUseIsCompiledInAndDrawsSomething) {
    int argc = 0;
    std::unique_ptr<QGuiApplication> fonts;  // some pictures hold text
    if (!QCoreApplication::instance()) fonts = std::make_unique<QGuiApplication>(argc, nullptr);
    for (const Kind& kind : kinds) {
        for (const int number : kind.numbers) {
            const QString name = QStringLiteral(":/%1/%2.svg").arg(QLatin1String(kind.folder)).arg(number);
            QSvgRenderer renderer(name);
            ASSERT_TRUE(renderer.isValid()) << name.toStdString();
            EXPECT_GT(InkedPixels(renderer), 20) << name.toStdString();
        }
    }
    EXPECT_TRUE(QFile::exists(QStringLiteral(":/cursors/hotspots.tsv")));
}
