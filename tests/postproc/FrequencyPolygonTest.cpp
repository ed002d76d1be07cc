#include "cscan/FrequencyPolygon.h"
#include "tests/cscan/CollectionBench.h"
#include "tests/report/ReadReport.h"

namespace {

// The enclosed picture is red at its left and blue at its right.
PolygonStatistics MakeValues(std::vector<int> counts, QSize picture = {300, 100}) {
    PolygonStatistics values;
    values.counts = std::move(counts);
    values.counts.resize(PolygonStatistics::Classes);
    for (int i = 0; i <= PolygonStatistics::Classes; ++i) values.labels.push_back(QString::number(42 - 2 * i, 'f', 1));
    values.mean = 31.2, values.variance = 16;
    values.x1 = 12, values.x2 = 140, values.y1 = 20, values.y2 = -15;
    values.area = "S = 12.50 cm²";
    values.path = "C:\\Plate.msb";
    values.polygon = QImage(picture, QImage::Format_RGB32);
    values.polygon.fill(Qt::blue);
    QPainter(&values.polygon).fillRect(0, 0, picture.width() / 2, picture.height(), Qt::red);
    values.map = values.polygon;
    return values;
}

TEST(FrequencyPolygon, TheAxisEndsAtTheNextTenPercent) {
    const std::pair<std::vector<int>, int> cases[] = {
        {{500}, 100}, {{300, 300, 200, 200}, 30}, {{301, 299, 200, 200}, 40}, {std::vector(20, 7), 10}, {{}, 10}};
    for (const auto& [counts, limit] : cases) {
        const PolygonStatistics values = MakeValues(counts);
        const FrequencyChart chart(values);
        EXPECT_EQ(chart.GetAxisLimit(), limit);
        EXPECT_EQ(chart.Draw(0).size(), QSize(550, 270));
    }
    const PolygonStatistics values = MakeValues({0, 500});
    EXPECT_EQ(FrequencyChart(values).GetBar(1), QRect(216, 14, 17, 216));
}

TEST(FrequencyPolygon, ThePictureKeepsItsProportionsAndFollowsAMirroredMap) {
    const std::pair<QSize, QRect> cases[] = {
        {{300, 100}, {15, 25, 150, 50}}, {{100, 300}, {65, 25, 50, 150}}, {{600, 2}, {15, 25, 150, 1}}};
    for (const auto& [size, rect] : cases) {
        PolygonStatistics values = MakeValues({100}, size);
        const FrequencyChart chart(values);
        EXPECT_EQ(chart.GetPictureRect(), rect);
        EXPECT_EQ(chart.Draw(0).pixelColor(rect.topLeft()), Qt::red);
        values.mirrored = true;
        EXPECT_EQ(chart.Draw(0).pixelColor(rect.topLeft()), Qt::blue);
    }
}

TEST(FrequencyPolygon, ATouchOnABarShowsItsShare) {
    PolygonStatistics values = MakeValues({125, 0, 873, 2});
    CDLG_Polygon dialog(nullptr, values);
    dialog.CreateModeless(nullptr);
    EXPECT_EQ(dialog.ClientRect().size(), QSize(550, 300));
    const auto touch = [&](int x, int y) {
        TapOn(dialog, QPoint(x, y) + QPoint(dialog.GetClientMargins().left(), dialog.GetClientMargins().top()));
        return dialog.GetItemText(CDLG_Polygon::IdShare);
    };
    EXPECT_EQ(touch(208, 250), "42.0 dB ... 40.0 dB, 12.5 %");
    EXPECT_EQ(touch(224, 250), "") << "an empty class";
    EXPECT_EQ(touch(257, 250), "36.0 dB ... 34.0 dB, 0.2 %") << "a bar too low for a finger";
    EXPECT_EQ(touch(208, 100), "") << "above the bar";
    values.amplitude = false, values.inch = true;
    EXPECT_EQ(touch(240, 100), "38.0 in ... 36.0 in, 87.3 %");

    dialog.Send(WMU_KEY, KeyCodeEscape);
    EXPECT_FALSE(dialog.IsWindow());
}

TEST(FrequencyPolygon, TheReportHasMapChartAndSetup) {
    const PolygonStatistics values = MakeValues({100, 200});
    CPrinter printer({});
    CDLG_Polygon(nullptr, values).Print(printer);
    EXPECT_TRUE(HeaderLines(printer).contains("Inspection Report - Postprocessing Page"));
    EXPECT_EQ(PicturesOf(printer).size(), 2u);
    EXPECT_EQ(BodyLines(printer).last(), values.path);
}

}  // namespace
