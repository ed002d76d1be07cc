// The 3D view at 780 x 455: building and drawing volumes of positions x cells across x cells down, of which so many
// percent hold scattered echoes. It needs a display: xvfb-run -a bench_view3d.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "../tests/view3d/SampleVolume.h"
#include "BenchProgram.h"
#include "view3d/ObjectLines.h"
#include "view3d/ScenePainter.h"

namespace {

// Echoes are two cells large each way.
CScanVolume MakeNoise(int positions, int across, int down, int percent) {
    const CScanVolume coarse = MakeSampleVolume(positions / 2, across / 2, down / 2, percent / 100.0);
    CScanVolume volume = MakeSampleVolume(positions, across, down);
    for (int i = 0; i < positions; ++i)
        for (int j = 0; j < across; ++j)
            for (int k = 0; k < down; ++k) volume.At(i, j, k) = coarse.At(i / 2, j / 2, k / 2);
    return volume;
}

struct Sample {
    explicit Sample(const benchmark::State& state)
        : volume(MakeNoise(int(state.range(0)), int(state.range(1)), int(state.range(2)), int(state.range(3)))) {}

    std::unique_ptr<ScanSetup> setup = MakeSampleWeld({.kind = KindSector});
    CScanVolume volume;
    View3DTask task = MakeSampleTask(*setup, volume);
};

// What no program can spare, once after its start: an empty context, for which the driver is loaded.
void LoadDriver(benchmark::State& state) {
    for (auto _ : state)
        if (!QOpenGLContext().create()) return state.SkipWithError("no OpenGL");
}

void Open(benchmark::State& state) {
    for (auto _ : state)
        if (!ScenePainter::Make()) return state.SkipWithError("no OpenGL");
}

// Until the driver has its copy.
void Build(benchmark::State& state) {
    const Sample sample(state);
    const auto painter = ScenePainter::Make();
    if (!painter) return state.SkipWithError("no OpenGL");
    for (auto _ : state) {
        painter->SetMesh({});  // as at opening, the driver has no room for it yet
        const VoxelMesh mesh = BuildMesh(sample.task, {}, false);
        painter->SetMesh(mesh);
        state.counters["faces"] = double(mesh.corners.size()) / 4;
    }
}

void Draw(benchmark::State& state) {
    const Sample sample(state);
    const auto painter = ScenePainter::Make();
    if (!painter) return state.SkipWithError("no OpenGL");
    painter->SetLines(BuildObjectLines(sample.task, {}));
    painter->SetMesh(BuildMesh(sample.task, {}, false));
    const QVector3D size = GetShownSize(sample.task);
    Camera camera(size, {}, false);
    painter->Draw(camera, {780, 455}, {});  // the driver translates the shaders
    for (auto _ : state) {
        camera.Step(ViewStep::RotateLeft);
        if (painter->Draw(camera, {780, 455}, {.grid = true, .bounds = size}).isNull())
            return state.SkipWithError("no picture");
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["most MB so far"] = double(usage.ru_maxrss) / 1024;
}

void Volumes(benchmark::internal::Benchmark* run) {
    run->Args({150, 80, 40, 5})->Args({550, 100, 60, 5})->Args({550, 100, 60, 20});
    run->Unit(benchmark::kMillisecond)->UseRealTime();
}

BENCHMARK(LoadDriver)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Open)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Draw)->Apply(Volumes);
BENCHMARK(Build)->Apply(Volumes);

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv, BenchProgram::OnDisplay);
    benchmark::RunSpecifiedBenchmarks();
}
