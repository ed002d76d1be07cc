// The A-scan windows of the busiest live screen: nine of them are redrawn with every frame, and all together may take
// 1 ms of it.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <random>

#include "ascan/AScanPainter.h"
#include "platform/UiHost.h"

namespace {

std::vector<int16_t> Noise(int count, int low, int high) {
    std::mt19937 random(1);
    std::uniform_int_distribution<int> level(low, high);
    std::vector<int16_t> samples(static_cast<size_t>(count));
    for (int16_t& sample : samples) sample = static_cast<int16_t>(level(random));
    return samples;
}

std::array<int16_t, 400> Curve(int frame) {
    std::array<int16_t, 400> curve;
    for (int i = 0; i < 400; ++i) curve[static_cast<size_t>(i)] = static_cast<int16_t>(500 - i + frame % 7);
    return curve;
}

Palette GreyPalette() {
    Palette palette;
    for (int i = 0; i < 256; ++i) palette[static_cast<size_t>(i)] = qRgb(i, i, i);
    return palette;
}

// What a tile's views and set-up tell its window within one frame.
void FeedFrame(CAScanCanvas& canvas, const std::array<int16_t, 400>& curve, const std::vector<int16_t>& samples,
               int frame) {
    const float start = 0.2F + static_cast<float>(frame % 10) / 100;
    for (int i = 0; i < 2; ++i) {
        canvas.SetCurve(0, curve);
        canvas.SetGate(0, {true, start, 0.2F, 40});
        canvas.SetGate(1, {true, start + 0.3F, 0.2F, 30});
        canvas.SetCurve(0, curve);
        canvas.SetSamples(samples.data(), static_cast<int>(samples.size()));
    }
}

void NineTiles(benchmark::State& state) {
    const auto samples = Noise(400, 0, static_cast<int>(state.range(0)));
    const Palette palette = GreyPalette();
    std::vector<CAScanCanvas> canvases(9);
    Surface surface(200, 160);
    for (CAScanCanvas& canvas : canvases) {
        canvas.SetSmall(true);
        canvas.SetCurvesVisible(true);
    }
    int frame = 0;
    for (auto _ : state) {
        const auto curve = Curve(++frame);
        for (CAScanCanvas& canvas : canvases) {
            FeedFrame(canvas, curve, samples, frame);
            surface.BlitIndexed({0, 0}, canvas.TracePicture(), surface.Rect(), palette);
        }
    }
}
BENCHMARK(NineTiles)->ArgName("noise")->Arg(40)->Arg(511)->Unit(benchmark::kMicrosecond);

void LargePictureOfLongTrace(benchmark::State& state) {
    const auto samples = Noise(4096, -256, 256);
    CAScanCanvas canvas;
    canvas.SetMode(AScanRF);
    canvas.SetCurve(0, Curve(0));
    canvas.SetCurvesVisible(true);
    for (auto _ : state) {
        canvas.SetSamples(samples.data(), 4096);
        benchmark::DoNotOptimize(canvas.TracePicture().Row(0));
    }
}
BENCHMARK(LargePictureOfLongTrace)->Unit(benchmark::kMicrosecond);

void GatesWithoutPainting(benchmark::State& state) {
    CAScanCanvas canvas;
    for (auto _ : state) {
        for (int i = 0; i < 250000; ++i) canvas.SetGate(0, {true, static_cast<float>(i) / 250000, 0.2F, 40});
        canvas.Reshow();
        benchmark::DoNotOptimize(canvas.TracePicture().Row(0));
    }
}
BENCHMARK(GatesWithoutPainting)->Unit(benchmark::kMillisecond);

void NineWindows(benchmark::State& state) {
    const auto samples = Noise(400, 0, 200);
    CWnd screen;
    screen.Create("", WndTopLevel | WndFrameless | WndVisible, QRect(0, 0, 620, 490), nullptr);
    std::vector<OwnedWindow<CAScanPainter>> windows;
    for (int i = 0; i < 9; ++i) {
        windows.push_back(MakeWindow<CAScanPainter>());
        windows.back()->Create("", WndVisible, QRect(i % 3 * 205, i / 3 * 163, 200, 160), &screen);
    }
    QApplication::processEvents();
    for (auto _ : state) {
        for (const auto& window : windows) window->ShowRawAScan(samples.data(), 400);
        QApplication::processEvents();
    }
    windows.clear();
    screen.DestroyWindow();
}
BENCHMARK(NineWindows)->Unit(benchmark::kMicrosecond);

}  // namespace

int main(int argc, char** argv) {
    UiHost::Prepare();
    QApplication application(argc, argv);
    UiHost::Start(application);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
