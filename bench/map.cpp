// The map of a scan of 150 positions and 80 beams, with usual cells (0) and smoothed (1): all levels again, and one
// move of a finger on cursor and profile with both views painted.
#include <benchmark/benchmark.h>

#include "../tests/cscan/MapScreen.h"
#include "BenchProgram.h"
#include "cscan/MapView.h"

namespace {

const QString Path = "C:\\bench.msc";

bool Show(MapScreen& screen, benchmark::State& state) {
    if (screen.Open(Path) != FileResult::Done) return state.SkipWithError("no map"), false;
    screen.map.SetSmooth(state.range(0) != 0);
    state.counters["beams"] = screen.map.GetHead().beamCount;
    return true;
}

void OpenMap(benchmark::State& state) {
    MapScreen screen({});
    for (auto _ : state)
        if (!Show(screen, state)) break;
}

void AllLevelsAgain(benchmark::State& state) {
    MapScreen screen({});
    if (!Show(screen, state)) return;
    for (auto _ : state) {
        screen.map.RebuildMap();
        benchmark::DoNotOptimize(screen.map.GetImages().amplitude.Row(0));
    }
}

void MoveFinger(benchmark::State& state, MapTool tool, int y) {
    MapScreen screen({});
    if (!Show(screen, state)) return;
    screen.map.StartTool(tool);
    screen.Mouse(QEvent::MouseButtonPress, {100, y});
    int step = 0;
    for (auto _ : state) {
        step = (step + 7) % 100;
        screen.Mouse(QEvent::MouseMove, {100 + step, y + step});
        benchmark::DoNotOptimize(screen.map.Render());
        benchmark::DoNotOptimize(screen.endView.Render());
    }
}

BENCHMARK(OpenMap)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(AllLevelsAgain)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveFinger, cursor, MapToolCursor, 40)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveFinger, index_profile, MapToolIndexProfile, 40)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveFinger, depth_profile, MapToolDepthProfile, 220)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv);
    if (!SaveSampleStrip(Path, MakeLargeSampleStrip())) return 1;
    benchmark::RunSpecifiedBenchmarks();
}
