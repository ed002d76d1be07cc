// The starter sets, from their files to the simulated instrument: a crack's tips are found at their depths.
#include <QScopedValueRollback>

#include "ScreenRoad.h"
#include "screens/LiveBScan.h"
#include "tofd/TofdAxes.h"
#include "tofd/TofdData.h"

namespace {

using Weld = std::pair<MeasureUnit, double>;
class StarterSet : public ScreenRoad, public testing::WithParamInterface<Weld> {};

INSTANTIATE_TEST_SUITE_P(Plates, StarterSet,
                         testing::Values(Weld{UnitMillimetre, 15}, Weld{UnitMillimetre, 20}, Weld{UnitMillimetre, 30},
                                         Weld{UnitMillimetre, 50}, Weld{UnitInch, 0.625}, Weld{UnitInch, 2}));

TEST_P(StarterSet, ShowsLateralWaveTipsAndBackWall) {
    const bool inch = GetParam().first == UnitInch;
    const QScopedValueRollback inUnit(AppState::Get().measureUnit, GetParam().first);
    const double plate = GetParam().second, mm = inch ? 25.4 : 1;
    Connect({"--model", inch ? "m100" : "m900", "--weld", QString("plate:%1%2").arg(plate).arg(inch ? "in" : ""),
             "--crack", QString("0,%1,%2").arg(0.5 * plate * mm).arg(0.78 * plate * mm)});
    const QString path = Paths::Join(Paths::Join(AppState::Get().dataRoot, SetsFolder),
                                     QString("TOFD plate %1 %2.bsr").arg(plate).arg(inch ? "in" : "mm"));
    {
        bool& model = InstrumentInfo::Get().elementGroups;
        const QScopedValueRollback onAnotherModel(model, plate == 20 || plate == 2 ? !model : model);
        ASSERT_TRUE(WriteStarterSets());
    }
    ASSERT_EQ(OpenBScanSet(path, Hub()).result, FileResult::Done);
    Paths::DeleteFile(path);
    ASSERT_TRUE(WriteStarterSets());
    EXPECT_FALSE(Paths::FileExists(path));

    Show<Preview>(true, false);
    Press(Preview::IdStart);
    ASSERT_EQ(AwaitChoice(), Next);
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
    ASSERT_GT(axes.depthRange->bottom, plate);

    for (const auto& [share, sign] : {std::pair(0., 1), {0.5, -1}, {0.78, 1}, {1., -1}}) {
        const auto expected = live->lastAScan.begin() + axes.SampleAt(share * plate);
        const auto peak =
            std::max_element(expected - 8, expected + 9, [s = sign](int a, int b) { return s * a < s * b; });
        EXPECT_THAT(sign * *peak, testing::AllOf(testing::Gt(50), testing::Lt(511))) << share;
        EXPECT_NEAR(double(peak - expected), 0, 3) << share;
        if (share == 0) continue;
        EXPECT_NEAR(axes.DepthAt(int(peak - live->lastAScan.begin())).value_or(0) * mm, share * plate * mm, 0.5);
    }
}

}  // namespace
