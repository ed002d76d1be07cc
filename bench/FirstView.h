// Times a real program from its start until its first window takes input. It needs a display, and the walk's eyes.
#pragma once

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>

// The eyes write their file as soon as the program's loop runs.
inline void TimeUntilFirstView(benchmark::State& state, const QStringList& command) {
    const QTemporaryDir folder;
    const QString view = folder.filePath("view");
    const QStringList eyes{"WALK_VIEW=" + view, "QT_PLUGIN_PATH=" KVORL_BUILD "/tests/walk",
                           "QT_QPA_GENERIC_PLUGINS=walk_eyes"};
    for (auto _ : state) {
        QProcess program;
        program.setChildProcessModifier([] { setsid(); });
        program.start("env", eyes + command);
        if (!program.waitForStarted()) return state.SkipWithError("it didn't start");
        while (!QFile::exists(view))
            if (program.waitForFinished(5))
                return state.SkipWithError("it ended without a window; is there a display?");
        state.PauseTiming();
        kill(static_cast<pid_t>(-program.processId()), SIGTERM);
        program.waitForFinished();
        QFile::remove(view);
        state.ResumeTiming();
    }
}
