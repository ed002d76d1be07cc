// How long the beams of a sector take: delays and paths by themselves, and whole set-ups as the screens compute them.
#include <benchmark/benchmark.h>

#include "BenchProgram.h"
#include "beam/BeamMakers.h"
#include "beam/ComputeShot.h"
#include "beam/PartContour.h"
#include "beam/PlaneGeometry.h"
#include "setup/ParamIds.h"
#include "setup/Pulrec.h"
#include "setup/ScanParamsSector.h"
#include "setup/ScanSetup.h"

namespace {

constexpr int Beams = 250;
constexpr double Steel = 3255;

float AngleOf(int beam) {
    return 35 + 40.0f * beam / Beams;
}

WedgeProbe MakeProbe() {
    WedgeProbe probe;
    probe.elementCount = 64;
    probe.wedgeVelocity = 2350;
    probe.wedgeLength = 79.5;
    for (int i = 0; i < 64; ++i) {
        const double along = 4.85 + 0.8 * i;
        probe.elements[static_cast<size_t>(i)] = {79.5 - along * std::cos(0.5393), 5.3 + along * std::sin(0.5393)};
    }
    return probe;
}

void PlateLaws(benchmark::State& state) {
    const WedgeProbe probe = MakeProbe();
    for (auto _ : state)
        for (int i = 0; i < Beams; ++i)
            benchmark::DoNotOptimize(SolvePlate(probe, {1, 64, 10, AngleOf(i), 2}, {20, true, Steel}));
}
BENCHMARK(PlateLaws)->Unit(benchmark::kMillisecond);

void PipeLaws(benchmark::State& state) {
    const WedgeProbe probe = MakeProbe();
    for (auto _ : state)
        for (int i = 0; i < Beams; ++i)
            benchmark::DoNotOptimize(SolvePipe(probe, {1, 64, 10, AngleOf(i), 3}, {20, 200, Steel}));
}
BENCHMARK(PipeLaws)->Unit(benchmark::kMillisecond);

std::unique_ptr<ScanSetup> MakeSetup(int kind) {
    RegisterBeamMakers();
    ScanSetupOptions options;
    options.kind = kind;
    auto setup = std::make_unique<ScanSetup>(options);
    setup->SetShotCount(Beams);
    setup->GetFocalLaw()->SetAperture(Emitting, 32);
    return setup;
}

void Sector(benchmark::State& state) {
    const auto setup = MakeSetup(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        const PulrecBatch batch(*setup->GetPulrec());
        for (int i = 0; i < Beams; ++i) {
            setup->SetCurrentShot(i);
            ComputeShot(*setup->GetFocalLaw(), AngleOf(i), i == 0);
        }
    }
}
BENCHMARK(Sector)->Arg(KindSector)->Arg(KindCurved)->Arg(KindAsymmetric)->Unit(benchmark::kMillisecond);

// What the opening of a live screen computes: six sectors, coarsened to 250 intervals, without and with DAC curves.
void SixScans(benchmark::State& state) {
    std::vector<std::unique_ptr<ScanSetup>> owned;
    std::vector<ScanSetup*> setups;
    for (const float last : {77.0f, 77.0f, 77.0f, 77.0f, 76.0f, 76.0f}) {
        ScanSetup& setup = *owned.emplace_back(MakeSetup(static_cast<int>(state.range(0))));
        setups.push_back(&setup);
        setup.GetScanParams()->SetMinAngle(35);
        setup.GetScanParams()->SetMaxAngle(last);
        if (state.range(1) == 0) continue;
        setup.GetPulrec()->SetDacPointCount(3);
        setup.GetPulrec()->SetDacPoints({{{5, 30, 480}, {20, 30, 300}, {45, 30, 120}}});
        setup.GetPulrec()->ForceItemValue(CPulrec::DacMode, CPulrec::DacOn);
    }
    LimitBeams(setups);
    for (auto _ : state)
        for (ScanSetup* setup : setups) ComputeShots(*setup);
    for (const ScanSetup* setup : setups) state.counters["beams"].value += setup->GetShotTable().GetCount();
}
BENCHMARK(SixScans)
    ->ArgNames({"kind", "dac"})
    ->ArgsProduct({{KindSector, KindCurved, KindAsymmetric}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

void TouchStep(benchmark::State& state) {
    const auto setup = MakeSetup(static_cast<int>(state.range(0)));
    CParamCollection& law = *setup->GetFocalLaw();
    const int depth = law.FindById(ParamId::EmitFocalDepth)->GetIndex();
    for (auto _ : state) {
        law.Decrease(depth);
        law.Increase(depth);
    }
}
BENCHMARK(TouchStep)->Arg(KindSector)->Arg(KindCurved)->Unit(benchmark::kMicrosecond);

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
