// The real KVorlSetup: packing it (the aim is 5 s and at most 45 MB), the wait for its dialog (1 s; needs a display),
// and Install over an older version (3 s).
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>

#include "FirstView.h"
#include "installer/Installation.h"

namespace {

void Pack(benchmark::State& state) {
    for (auto _ : state) {
        QFile::remove(KVORL_SETUP_FILE);
        if (QProcess::execute("cmake", {"--build", KVORL_BUILD, "--target", "KVorlSetup"}) != 0)
            return state.SkipWithError("it wasn't built");
    }
    state.counters["MB"] = static_cast<double>(QFileInfo(KVORL_SETUP_FILE).size()) / 1e6;
}
BENCHMARK(Pack)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);

void UntilTheDialogShows(benchmark::State& state) {
    TimeUntilFirstView(state, {"sh", KVORL_SETUP_FILE});
}
BENCHMARK(UntilTheDialogShows)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(3);

void InstallAgain(benchmark::State& state) {
    const QTemporaryDir payload;
    QProcess::execute("sh",
                      {"-c", R"(sed '1,/^# payload$/d' "$0" | tar -xz -C "$1")", KVORL_SETUP_FILE, payload.path()});
    const std::optional<SetupScript> script = ReadSetupScript(payload.filePath("setup.lst"));
    const auto install = [&] {
        return WhyNotNow(*script, payload.path()).isEmpty() &&
               Install(*script, payload.path(), [](const QString&) {}).isEmpty();
    };
    if (!script || !install()) return state.SkipWithError("it can't be installed");
    for (auto _ : state)
        if (!install()) return state.SkipWithError("it can't be installed again");
    qint64 bytes = 0;
    for (const SetupFile& file : script->files) bytes += QFileInfo(payload.filePath(file.name)).size();
    state.counters["files"] = static_cast<double>(script->files.size());
    state.counters["MB"] = static_cast<double>(bytes) / 1e6;
}
BENCHMARK(InstallAgain)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(3);

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const QTemporaryDir drive;
    qputenv("KVORL_DRIVE_C", QFile::encodeName(drive.path()));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
