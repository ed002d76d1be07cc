// The filter dialog of the maps: one move of a dragged marker, and the opening, each up to the painted picture.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QMouseEvent>

#include "BenchProgram.h"
#include "beam/BeamMakers.h"
#include "settings/FilterSet.h"
#include "setup/ScanSetup.h"

namespace {

const Palette Colors = MakePalette(BuildPalette(PaletteColdToHot, 255, 1, 1), {});

struct CountingFilter : CDLG_FilterSet {
    using CDLG_FilterSet::CDLG_FilterSet;
    void OnPaint(QPainter& painter) override {
        CDLG_FilterSet::OnPaint(painter);
        ++paints;
    }
    int paints = 0;
};

void FilterMove(benchmark::State& state) {
    const ScanSetup setup({.kind = KindSector});
    CountingFilter dialog(setup, {Colors, false, 0, 50}, {FilterOff, 0, 50});
    dialog.CreateModeless(nullptr);
    QCoreApplication::processEvents();
    dialog.SendCommand(CDLG_FilterSet::IdAmplitude);
    int moves = 0;
    for (auto _ : state) {
        const int level = moves++ * 7 % FilterOff;
        const QPoint onScreen = dialog.ClientToScreen({30 + 2 * level, 100});
        QMouseEvent move(QEvent::MouseMove, dialog.mapFromGlobal(onScreen), onScreen, Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(&dialog, &move);
        if (dialog.GetFilter().level != level) state.SkipWithError("the marker didn't follow");
        QCoreApplication::processEvents();
    }
    state.counters["paints"] = benchmark::Counter(dialog.paints, benchmark::Counter::kAvgIterations);
}

void FilterOpening(benchmark::State& state) {
    const ScanSetup setup({.kind = KindSector});
    for (auto _ : state) {
        CDLG_FilterSet dialog(setup, {Colors, false, 0, 50}, {FilterOff, 0, 50});
        dialog.CreateModeless(nullptr);
        benchmark::DoNotOptimize(dialog.Render());
    }
}

BENCHMARK(FilterMove)->Unit(benchmark::kMillisecond);
BENCHMARK(FilterOpening)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv, BenchProgram::OnDisplay);
    RegisterBeamMakers();
    benchmark::RunSpecifiedBenchmarks();
}
