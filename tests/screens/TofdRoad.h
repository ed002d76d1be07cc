// The first TOFD channel on the live screen: what the simulated instrument lets it hear, and the depth that the
// operator reads off it.
#pragma once

#include "ScreenRoad.h"
#include "screens/LiveBScan.h"
#include "tofd/TofdAxes.h"
#include "tofd/TofdData.h"

class TofdRoad : public ScreenRoad {
 protected:
    void GoLive() {
        Press(Preview::IdStart);
        ASSERT_EQ(AwaitNextScreen(), ScreenLiveBScan);
        Show<CDLG_BScan>();
        ASSERT_TRUE(ExtraBeams::Get().tofd[0]);

        FileWriter written;  // as a result keeps it
        ExtraBeams::Get().tofd[0]->Write(written);
        FileReader file(written.Bytes());
        CTofd tofd;
        ASSERT_TRUE(tofd.Read(file));
        TofdData data;
        data.displayDelay = tofd.displayDelay, data.range = tofd.range, data.velocity = tofd.velocity;
        data.samples = tofd.GetSampleCount();
        TofdViewState state;
        state.base = tofd.base, state.velocity = tofd.velocity, state.probeDelay = tofd.probeDelay;
        axes = TofdAxes(data, state);
        ASSERT_TRUE(axes.depthRange);

        const TofdPart part = TofdPart::Of(FindFirstScan(Hub(), SideWest), FindFirstScan(Hub(), SideEast));
        mm = Hub().GetSetup(0)->GetUnitLength();
        wall = part.wall * mm;
        lineDepth = part.GetLineDepth(tofd.base).value() * mm;
        doubtfulDepth = part.GetDoubtfulDepth(tofd.base) * mm;
    }

    // The sum of some frames, without most of their noise. Frames with the flaws from before may still be on their way.
    std::vector<int> Hear(int frames = 1) {
        constexpr int OldFrames = 2;
        std::vector<int16_t>& trace = ExtraBeams::Get().tofd[0]->lastAScan;
        std::vector<int> sum(trace.size());
        for (int frame = 0; frame < OldFrames + frames; ++frame) {
            std::ranges::fill(trace, 0);
            EXPECT_TRUE(QTest::qWaitFor([&] { return std::ranges::any_of(trace, std::identity()); }, 20000));
            if (frame >= OldFrames) std::ranges::transform(trace, sum, sum.begin(), std::plus());
        }
        return sum;
    }

    double DepthAt(int sample) const { return axes.DepthAt(sample).value_or(-99) * mm + lineDepth; }
    int SampleAt(double depth) const { return axes.SampleAt((depth - lineDepth) / mm); }

    // Of a point on the centre line, by its echo alone. That by way of the back wall comes later.
    double ReadDepthOfFlawAt(double depth) {
        constexpr int Frames = 8;
        simulator->Ask("reflector off");
        std::vector<int> echo = Hear(Frames);
        simulator->Ask(QString("reflector 0,%1").arg(depth));
        std::ranges::transform(Hear(Frames), echo, echo.begin(), std::minus());
        const auto peak = std::min_element(echo.begin(), echo.begin() + SampleAt((depth + wall) / 2));
        EXPECT_LT(*peak, -50 * Frames) << depth;
        return DepthAt(int(peak - echo.begin()));
    }

    TofdAxes axes;
    double mm = 1;  // in the unit of the scans
    double wall = 0, lineDepth = 0, doubtfulDepth = 0;
};
