// The starter sets, from their files to the simulated instrument: a crack's tips are found at their depths.
#include <QScopedValueRollback>

#include "ScreenRoad.h"
#include "screens/LiveBScan.h"
#include "tofd/TofdAxes.h"
#include "tofd/TofdData.h"

namespace {

struct TofdWeld {
    const char *set, *part;  // as the program and the simulated instrument name it
    double wall;             // mm, West
    bool writtenOnAnotherModel = false;
};
void PrintTo(const TofdWeld& weld, std::ostream* out) {
    *out << weld.part;
}
class StarterSet : public ScreenRoad, public testing::WithParamInterface<TofdWeld> {};

const TofdWeld TofdWelds[] = {
    {"plate 15 mm", "plate:15", 15},
    {"plate 20 mm", "plate:20", 20, true},
    {"plate 30 mm", "plate:30", 30},
    {"plate 50 mm", "plate:50", 50},
    {"plate 0.625 in", "plate:0.625in", 15.875},
    {"plate 2 in", "plate:2in", 50.8, true},
    {"pipe 508x15 mm", "pipe:508x15", 15},
    {"pipe 914x20 mm", "pipe:914x20", 20},
    {"pipe 36x0.75 in", "pipe:36x0.75in", 19.05},
    {"pipe 20x0.594 in", "pipe:20x0.594in", 15.09},
    {"joint 15-20 mm", "joint:15/20", 15},
    {"joint 20-30 mm", "joint:20/30", 20, true},
    {"joint 0.75-1.25 in", "joint:0.75/1.25in", 19.05},
};
INSTANTIATE_TEST_SUITE_P(Welds, StarterSet, testing::ValuesIn(TofdWelds));

TEST_P(StarterSet, ShowsLateralWaveTipsAndBackWall) {
    const TofdWeld& weld = GetParam();
    const bool inch = QString(weld.part).endsWith("in");
    const QScopedValueRollback inUnit(AppState::Get().measureUnit, inch ? UnitInch : UnitMillimetre);
    const double mm = inch ? 25.4 : 1, wall = weld.wall / mm;
    Connect({"--model", inch ? "m100" : "m900", "--weld", weld.part, "--crack",
             QString("0,%1,%2").arg(0.5 * weld.wall).arg(0.78 * weld.wall)});
    const QString path =
        Paths::Join(Paths::Join(AppState::Get().dataRoot, SetsFolder), QString("TOFD %1.bsr").arg(weld.set));
    {
        bool& model = InstrumentInfo::Get().elementGroups;
        const QScopedValueRollback onAnotherModel(model, weld.writtenOnAnotherModel ? !model : model);
        ASSERT_TRUE(WriteStarterSets());
    }
    ASSERT_EQ(OpenBScanSet(path, Hub()).result, FileResult::Done);
    Paths::DeleteFile(path);
    ASSERT_TRUE(WriteStarterSets());
    EXPECT_FALSE(Paths::FileExists(path));

    Show<Preview>(true, false);
    Press(Preview::IdStart);
    ASSERT_EQ(AwaitNextScreen(), ScreenLiveBScan);
    Show<CDLG_BScan>();
    const CTofd* const live = ExtraBeams::Get().tofd[0].get();
    ASSERT_TRUE(live);
    ASSERT_TRUE(QTest::qWaitFor([&] { return std::ranges::any_of(live->lastAScan, std::identity()); }, 20000));

    FileWriter written;  // as a result keeps it
    live->Write(written);
    FileReader file(written.Bytes());
    CTofd tofd;
    ASSERT_TRUE(tofd.Read(file));
    TofdData data;
    data.displayDelay = tofd.displayDelay, data.range = tofd.range, data.velocity = tofd.velocity;
    data.samples = tofd.GetSampleCount();
    TofdViewState state;
    state.base = tofd.base, state.velocity = tofd.velocity, state.probeDelay = tofd.probeDelay;
    const TofdAxes axes(data, state);
    ASSERT_TRUE(axes.depthRange);
    ASSERT_GT(axes.depthRange->bottom, wall);

    // Only on a plate is the lateral wave at depth 0.
    const bool isPlate = QString(weld.part).startsWith("plate");
    for (const auto& [share, sign] : {std::pair(0., 1), {0.5, -1}, {0.78, 1}, {1., -1}}) {
        const auto expected = live->lastAScan.begin() + axes.SampleAt(share * wall);
        const int reach = isPlate || share > 0 ? 8 : 25;
        const auto peak = std::max_element(expected - reach, expected + reach + 1,
                                           [s = sign](int a, int b) { return s * a < s * b; });
        EXPECT_THAT(sign * *peak, testing::AllOf(testing::Gt(50), testing::Lt(511))) << share;
        if (isPlate) {
            EXPECT_NEAR(double(peak - expected), 0, 3) << share;
        }
        if (share == 0) continue;
        EXPECT_NEAR(axes.DepthAt(int(peak - live->lastAScan.begin())).value_or(0) * mm, share * weld.wall, 0.5);
    }
}

}  // namespace
