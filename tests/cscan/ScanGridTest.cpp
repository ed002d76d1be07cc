#include <gtest/gtest.h>

#include "SampleRecord.h"

TEST(ScanGrid, LiesAroundTheWeldWithOneCellForEachMillimetre) {
    const CScanGrid grid = MakeSampleRecord({.recorded = false}).grid;
    EXPECT_EQ(grid, (CScanGrid{50, 66, 30, 1, 1, 23.f / 30, 50, 66, 23, -15, -15, -2}));

    const CScanRecord inches = MakeSampleRecord({.west = 0, .unit = UnitInch, .recorded = false});
    EXPECT_EQ(MakeScanGrid(*inches.hub, 6).positionCount, 153);
    EXPECT_EQ(MakeScanGrid(*inches.hub, 5).positionCount, 127);
    EXPECT_EQ(inches.grid.westIndexStart, inches.grid.eastIndexStart);
    for (const float length : {0.f, -1.f, NAN}) EXPECT_EQ(MakeScanGrid(*inches.hub, length), CScanGrid());
}

TEST(ScanGrid, BothSidesSeeAFlawInTheSamePlace) {
    for (const int kind : {KindSector, KindCurved, KindAsymmetric})
        for (const MeasureUnit unit : {UnitMillimetre, UnitInch}) {
            SCOPED_TRACE(testing::Message() << "kind " << kind << ", unit " << unit);
            const CScanRecord scan = MakeSampleRecord({.kind = kind, .unit = unit});
            const CScanGrid& grid = scan.grid;
            const ScanSetup& west = *scan.ownSetups[0];
            const float perMm = 1 / west.ToMillimetres(1);
            const float place = west.GetGeometry()->GetProbeToCentre() + SampleFlaw::Across * perMm;
            for (const auto& setup : scan.ownSetups) {
                const CScanVolume volume = scan.FindStrip(setup.get())->GetCellVolume();
                const auto strongest = std::ranges::min_element(volume.cells);
                const int cell = int(strongest - volume.cells.begin());
                EXPECT_NEAR(*strongest, setup->GetSide() == SideWest ? 98 : 137, 25);
                EXPECT_EQ(cell / grid.depthCellCount / grid.indexCellCount, SampleFlaw::FirstLine);
                EXPECT_NEAR(cell / grid.depthCellCount % grid.indexCellCount,
                            (place - grid.westIndexStart) / grid.indexCellSize, 2);
                EXPECT_NEAR(cell % grid.depthCellCount,
                            (SampleFlaw::Depth * perMm - grid.depthStart) / grid.depthCellSize, 2);
            }
        }
}

TEST(ScanGrid, HoldsTheTopOfTheHigherPlateForTheProbesOfBothSides) {
    for (const float highLow : {6.f, -6.f})
        for (const float cap : {2.f, -1.5f}) {
            SCOPED_TRACE(testing::Message() << "East " << highLow << " mm lower, cap " << cap);
            const CScanRecord scan = MakeSampleRecord({.kind = KindAsymmetric, .step = 5, .recorded = false});
            for (const auto& setup : scan.ownSetups) {
                CGeometryColl& weld = *setup->GetGeometry();
                weld.Set(WeldValue::HighLow, highLow);
                for (const Plate plate : BothPlates) weld.Set(WeldValue::CapOffset, cap, plate);
                weld.Update();
            }
            const CScanGrid grid = MakeScanGrid(*scan.hub, 50);
            for (const auto& setup : scan.ownSetups) {
                const bool isLower = (setup->GetSide() == SideEast) == (highLow > 0);
                EXPECT_FLOAT_EQ(GetOwnDepthStart(grid, *setup), -(isLower ? 6 : 0) - std::max(cap, 0.f));
            }
        }
}
