// The pair of probes that the program makes of the scans.
#include "Starters.h"
#include "settings/TofdPair.h"
#include "tofd/TofdPart.h"

namespace {

struct Row {
    const char *west, *east;
    int kind;
    double base, lineDepth;  // by a computation of its own
};

// Half a millimetre of Base is more than one of depth.
TEST(TofdPair, BaseIsTheWayBetweenTheEntryPoints) {
    PrepareStarters();
    for (const Row& row :
         {Row{"Plate 20 mm.msb", "Plate 20 mm.msb", KindSector, 95.8, 0},
          {"Pipe 914 mm\\Pipe 914x20 mm.tkm", "Pipe 914 mm\\Pipe 914x20 mm.tkm", KindCurved, 96.1, 2.5},
          {"Pipe 219.1 mm\\Pipe 219.1x12 mm.tkm", "Pipe 219.1 mm\\Pipe 219.1x12 mm.tkm", KindCurved, 59.7, 4.2},
          {"Joint 20-30 mm West.asb", "Joint 20-30 mm East.asb", KindAsymmetric, 121.2, -4.2},
          {"Joint 15-20 mm West.asb", "Joint 15-20 mm East.asb", KindAsymmetric, 83, -2.2}}) {
        SCOPED_TRACE(row.west);
        ScanSetup west({.kind = row.kind, .side = SideWest}), east({.kind = row.kind, .side = SideEast});
        BScanContent content;
        ASSERT_EQ(ReadBScanFile(StarterPath(row.west, row.kind), west, content), FileResult::Done);
        ASSERT_EQ(ReadBScanFile(StarterPath(row.east, row.kind), east, content), FileResult::Done);
        const auto pair = MakeTofdPair({.west = &west, .east = &east}, TofdPairUse::Computed);
        EXPECT_TRUE(pair->GetFocalLaw()->IsBeamValid(false));
        const double base = pair->GetMeasure()->GetValue(CBaseMeasure::Base);
        EXPECT_NEAR(base, row.base, 0.06);
        EXPECT_NEAR(TofdPart::Of(&west, &east).GetLineDepth(base).value_or(-99), row.lineDepth, 0.06);
    }
}

}  // namespace
