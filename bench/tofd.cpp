// The TOFD analysis; the arguments are columns and samples.
#include <benchmark/benchmark.h>

#include "../tests/support/TofdPhantom.h"
#include "BenchProgram.h"
#include "Memory.h"
#include "beam/BeamMakers.h"
#include "link/LinkMakers.h"
#include "platform/File.h"
#include "tofd/TofdDialog.h"
#include "tofd/TofdImages.h"

namespace {

constexpr int ViewRows = 500;

TofdPhantom PhantomOf(const benchmark::State& state) {
    return {.wander = 6, .columns = int(state.range(0)), .samples = int(state.range(1))};
}

// Changes the state back and forth; `rows` 0 asks for no picture.
void TimeChange(benchmark::State& state, TofdProcessor& processor, int rows, void (*change)(TofdViewState&)) {
    for (auto _ : state) {
        TofdViewState wanted = processor.GetState();
        change(wanted);
        processor.Apply(wanted);
        if (rows > 0) benchmark::DoNotOptimize(processor.GetImage(rows).Row(0));
    }
}

void DepthImage(benchmark::State& state) {
    TofdProcessor processor(PhantomOf(state).MakeData());
    TimeChange(state, processor, 1000, [](TofdViewState& s) { s.linearised = true, s.contrast ^= 1; });
}

void SaftOn(benchmark::State& state) {
    TofdProcessor processor(PhantomOf(state).MakeData());
    TimeChange(state, processor, ViewRows, [](TofdViewState& s) { s.linearised = s.saft = true, s.contrast ^= 1; });
}

// Through a wall of 150 mm.
void SaftPoints(benchmark::State& state) {
    const ByteImage image(2500, 1000, 100);
    TofdAxes axes;
    axes.lines.step = 1, axes.depthRange = {{0, 150}};
    double points = 0;
    for (int y = 0; y < image.Height(); ++y) {
        const double depth = y * 150. / 999;
        points += image.Width() * (1 + 2 * int(std::min(depth * 0.1763, std::sqrt(150 * 150 - depth * depth + 1e-6))));
    }
    for (auto _ : state) benchmark::DoNotOptimize(Focus(image, axes).Get(0, 0));
    state.counters["points"] = {points, benchmark::Counter::kIsIterationInvariantRate};
}

TofdViewState Straightened(const TofdProcessor& processor) {
    TofdViewState state = processor.GetState();
    state.straightened = state.lateral = {true, 0, 50, processor.GetData().columns - 1, 649, 75};
    return state;
}

void Straighten(benchmark::State& state) {
    TofdProcessor processor(PhantomOf(state).MakeData());
    processor.Apply(Straightened(processor));
    TimeChange(state, processor, 0, [](TofdViewState& s) { s.straightened.reference ^= 1; });
    state.counters["columns"] = processor.GetState().straightened.right + 1;
}

// The whole chain runs only for a picture, so the largest one is made too.
void GainStep(benchmark::State& state) {
    TofdProcessor processor(PhantomOf(state).MakeData());
    processor.Apply(Straightened(processor));
    TimeChange(state, processor, processor.CountRows(),
               [](TofdViewState& s) { s.gainChange = s.gainChange > 3 ? 2 : 4; });
}

void PointerMove(benchmark::State& state) {
    const TofdTask task;
    CTOFDPPDlg dialog(task, PhantomOf(state).MakeData());
    dialog.CreateModeless(nullptr);
    dialog.SendCommand(CTofdMenu::AddHeight);
    int moves = 0;
    for (auto _ : state) {
        const QPointF point(50 + moves++ % 200, 100);
        QMouseEvent move(QEvent::MouseMove, point, dialog.GetView().mapToGlobal(point), {}, {}, {});
        QApplication::sendEvent(&dialog.GetView(), &move);
        QApplication::processEvents();
    }
}

// From the strip to the first picture.
void Opening(benchmark::State& state) {
    TofdPhantom phantom = PhantomOf(state);
    phantom.conventional = true;
    const CScanRecord scan = phantom.MakeRecord();
    for (auto _ : state) {
        const MemoryPeak peak;
        FileReader file(MakeTofdFile(*scan.GetTofdStrip(0), false));
        TofdData data;
        TofdViewState stored;
        if (!ReadTofdFile(file, data, stored)) return state.SkipWithError("no file");
        state.counters["samples_MB"] = 2e-6 * double(data.values.size());
        TofdProcessor processor(std::move(data));
        benchmark::DoNotOptimize(processor.GetImage(processor.CountRows()).Row(0));
        state.counters["most_MB"] = peak.GetMegabytes();
    }
}

BENCHMARK(SaftPoints);
BENCHMARK(SaftOn)->Args({150, 400})->Args({2500, 400});
BENCHMARK(DepthImage)->Args({2500, 400})->Args({2500, 4096});
BENCHMARK(Straighten)->Args({2500, 4096});
BENCHMARK(GainStep)->Args({2500, 4096});
BENCHMARK(PointerMove)->Args({2500, 4096});
BENCHMARK(Opening)->Args({150, 4096})->Args({2500, 4096});

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv);
    RegisterBeamMakers();
    RegisterLinkMakers();
    benchmark::SetDefaultTimeUnit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
}
