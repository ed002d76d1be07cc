// The live B-scan screen with six scans of 246 beams in all: opening it, a frame up to the painted window, what a frame
// allocates before it is painted, SAVE ALL, and the memory that 50 rounds through the preview leave behind.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QLoggingCategory>

#include "BenchProgram.h"
#include "Memory.h"
#include "SixScans.h"
#include "base/WorkFolders.h"
#include "screens/BScanPreview.h"
#include "screens/LiveBScan.h"

namespace {
std::atomic<int64_t> allocations = 0;
}  // namespace

// Qt's containers allocate without `new`.
extern "C" void* __libc_malloc(size_t size);  // NOLINT(bugprone-reserved-identifier)
#if !defined(__SANITIZE_ADDRESS__)
extern "C" void* malloc(size_t size) noexcept {
    ++allocations;
    return __libc_malloc(size);
}
#endif

namespace {

struct Inspection {
    Inspection() {
        RegisterBeamMakers();
        RegisterLinkMakers();
        CWorkFolders::CreateAll();
        frame.Create({}, WndTopLevel | WndFrameless | WndVisible, {0, 0, 800, 600}, nullptr);
        WriteSixScans(
            [&](const QString& path, WeldSide side) { setups.push_back(MakeLiveScan(path, KindSector, side)); });
        Show<CDLG_BScan>();
        for (const auto& setup : setups) std::ranges::copy(MakeTileFrame(*setup), std::back_inserter(data.samples));
        if (!session.GetHub().IsCompleteFrame(data)) qFatal("The frame would be dropped");
        for (CWnd* tile : List().GetChildren()) dynamic_cast<CCTL_ScanObject&>(*tile).GetView().SetSelectedLine(10);
        Feed();
        QApplication::processEvents();
    }
    template <class Screen, class... Args>
    void Show(Args... args) {
        screen.reset();
        screen = MakeWindow<Screen>(&frame, args...);
        screen->CreateChild(&frame);
        QApplication::processEvents();
    }
    void Feed() { PaAScan::To(screen->Handle(), data); }
    CCTL_BScanSCrollableList& List() {
        return dynamic_cast<CCTL_BScanSCrollableList&>(*screen->GetChild(BScanTiles::IdList));
    }

    InstrumentSession session;
    std::vector<std::unique_ptr<ScanSetup>> setups;
    CWnd frame;
    OwnedWindow<CChildDialog> screen;
    INCOMING_DATA data;
};

void Frame(benchmark::State& state) {
    Inspection live;
    int64_t handling = 0, painting = 0;
    for (auto _ : state) {
        const int64_t start = allocations;
        live.Feed();
        const int64_t fed = allocations;
        QApplication::processEvents();
        handling += fed - start;
        painting += allocations - fed;
    }
    state.counters["allocations"] = benchmark::Counter(double(handling), benchmark::Counter::kAvgIterations);
    state.counters["in_painting"] = benchmark::Counter(double(painting), benchmark::Counter::kAvgIterations);
    state.counters["beams"] = double(live.session.GetHub().CountBeams());
}
BENCHMARK(Frame)->Unit(benchmark::kMillisecond);

void Open(benchmark::State& state) {
    Inspection live;
    for (auto _ : state) live.Show<CDLG_BScan>();
}
BENCHMARK(Open)->Unit(benchmark::kMillisecond);

void SaveAll(benchmark::State& state) {
    Inspection live;
    const BScanSetData data;
    const auto saveScans = [&](const QString& folder) { return live.List().SaveAllScans(folder); };
    for (auto _ : state)
        if (!WriteBScanSet("C:\\Set.bsr", {live.session.GetHub(), data, saveScans})) state.SkipWithError("not saved");
}
BENCHMARK(SaveAll)->Unit(benchmark::kMillisecond)->UseRealTime();

void BackAndStart(benchmark::State& state) {
    Inspection live;
    const auto round = [&] {
        live.Show<CDLG_BScanPreview>(false, true);
        live.Show<CDLG_BScan>();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    round();
    const double before = TakenMegabytes();
    for (auto _ : state) round();
    state.counters["MB_more"] = TakenMegabytes() - before;
}
BENCHMARK(BackAndStart)->Unit(benchmark::kMillisecond)->Iterations(50);

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv);
    QLoggingCategory::setFilterRules("kvorl.link=false");  // there is no instrument
    benchmark::RunSpecifiedBenchmarks();
}
