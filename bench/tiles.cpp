// The live B-scan screen: a whole frame of 246 beams through six tiles, their A-scans and the overlap up to the painted
// window; and the change between one and two columns.
#include <benchmark/benchmark.h>

#include <QApplication>

#include "../tests/bscan/TileScreen.h"
#include "BenchProgram.h"
#include "bscan/TileList.h"

namespace {

const QSize Instrument(800, 600), AllTilesSeen(1400, 1030);

class PaintCount : public QObject {
 public:
    int paints = 0;
    bool eventFilter(QObject*, QEvent* event) override {
        paints += event->type() == QEvent::Paint;
        return false;
    }
};

struct Live {
    explicit Live(QSize size, int kind) : screen(&session, size, WndTopLevel | WndFrameless | WndVisible) {
        screen.AddSixScans(kind);
        screen.Start();
        frame = screen.MakeWholeFrame();
        for (int i = 0; i < 6; ++i) screen.View(i).SetSelectedLine(10);
        ShowFrame();
        for (int i = 0; i < 6; ++i) {
            screen.View(i).installEventFilter(&count);
            screen.AScan(i).installEventFilter(&count);
        }
        screen.overlap->installEventFilter(&count);
    }
    void ShowFrame() {
        screen.Show(frame);
        QApplication::processEvents();
    }
    void Report(benchmark::State& state) const {
        state.counters["pictures"] = benchmark::Counter(count.paints, benchmark::Counter::kAvgIterations);
        state.counters["samples"] = static_cast<double>(frame.size());
    }

    PaintCount count;
    InstrumentSession session;
    TileScreen screen;
    std::vector<int16_t> frame;
};

void WholeFrame(benchmark::State& state, QSize size, int kind) {
    Live live(size, kind);
    for (auto _ : state) live.ShowFrame();
    live.Report(state);
}
BENCHMARK_CAPTURE(WholeFrame, instrument, Instrument, KindSector)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WholeFrame, all_seen, AllTilesSeen, KindSector)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WholeFrame, all_seen_pipe, AllTilesSeen, KindCurved)->Unit(benchmark::kMillisecond);

void DualView(benchmark::State& state) {
    Live live(AllTilesSeen, KindSector);
    bool two = true;
    for (auto _ : state) {
        live.screen.list.UpdateLayout(two = !two);
        live.ShowFrame();
    }
    live.Report(state);
}
BENCHMARK(DualView)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
