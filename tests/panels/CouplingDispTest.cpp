#include <gtest/gtest.h>

#include "link/DeviceCommands.h"
#include "panels/CouplingDisp.h"
#include "tests/link/CommandLog.h"
#include "tests/panels/SampleWeld.h"

TEST(CouplingField, TheAlarmGoesOutOnceForEachLoss) {
    const auto scan = MakeSampleWeld({.kind = KindSector, .side = SideWest, .mode = ScanMode::BScan});
    const auto review =
        MakeSampleWeld({.kind = KindSector, .side = SideWest, .mode = ScanMode::BScan, .reviewCopy = true});
    CommandLog link;
    const auto alarms = [&] {
        return std::count_if(link.commands.begin(), link.commands.end(),
                             [](const auto& command) { return command.code == CmdCouplingLost; });
    };
    struct Case {
        bool coupled;
        const ScanSetup* setup;
        int alarms;
    };
    CCTL_CouplingDisp field;
    int step = 0;
    for (const Case& c :
         {Case{false, scan.get(), 0}, Case{true, scan.get(), 0}, Case{false, scan.get(), 1}, Case{false, scan.get(), 1},
          Case{true, scan.get(), 1}, Case{false, nullptr, 1}, Case{true, review.get(), 1}, Case{false, review.get(), 1},
          Case{true, scan.get(), 1}, Case{false, scan.get(), 2}}) {
        field.ShowState(c.coupled, c.setup);
        EXPECT_EQ(alarms(), c.alarms) << "step " << step++;
    }
}
