// The starter sets, from their files to the simulated instrument: a crack's tips are found at their depths.
#include <QScopedValueRollback>

#include "TofdRoad.h"

namespace {

struct TofdWeld {
    const char *set, *part;  // as the program and the simulated instrument name it
    double wall;             // mm, West
    bool writtenOnAnotherModel = false;
};
void PrintTo(const TofdWeld& weld, std::ostream* out) {
    *out << weld.part;
}
class StarterSet : public TofdRoad, public testing::WithParamInterface<TofdWeld> {};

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
    ASSERT_NO_FATAL_FAILURE(GoLive());
    ASSERT_GT(axes.depthRange->bottom * mm + lineDepth, weld.wall);
    const std::vector<int> trace = Hear();
    for (const auto& [depth, sign] :
         {std::pair(lineDepth, 1), {0.5 * weld.wall, -1}, {0.78 * weld.wall, 1}, {weld.wall, -1}}) {
        constexpr int Reach = 8;
        const auto expected = trace.begin() + SampleAt(depth);
        const auto peak = std::max_element(expected - Reach, expected + Reach + 1,
                                           [s = sign](int a, int b) { return s * a < s * b; });
        EXPECT_THAT(sign * *peak, testing::AllOf(testing::Gt(50), testing::Lt(511))) << depth;
        if (depth == lineDepth)
            EXPECT_NEAR(double(peak - expected), 0, 3);
        else
            EXPECT_NEAR(DepthAt(int(peak - trace.begin())), depth, 1);
    }
    const double first = doubtfulDepth > 0 ? 0.4 : 0.3;
    EXPECT_LE(doubtfulDepth, first * weld.wall);
    for (const double share : {first, 0.55, 0.8})
        EXPECT_NEAR(ReadDepthOfFlawAt(share * weld.wall), share * weld.wall, 1);
}

}  // namespace
