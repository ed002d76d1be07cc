// What the `main` of a benchmark stands on: the application, started as the program starts it, with a drive, temporary
// files and settings of its own, so that the operator's stay out of it.
#pragma once

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>
#include <optional>

#include "platform/Registry.h"
#include "platform/UiHost.h"

class BenchProgram {
 public:
    enum Screen { Offscreen, OnDisplay };  // on the display only if there is one; QT_QPA_PLATFORM goes before both

    BenchProgram(int& argc, char** argv, Screen screen = Offscreen) {
        for (const char* folder : {"KVORL_DRIVE_C", "TMPDIR", "XDG_RUNTIME_DIR"})
            qputenv(folder, m_home.path().toLocal8Bit());
        const bool onDisplay = screen == OnDisplay && qEnvironmentVariableIsSet("DISPLAY");
        if (!onDisplay && !qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
        benchmark::Initialize(&argc, argv);
        UiHost::Prepare();
        m_application.emplace(argc, argv);
        Registry::UseFile(m_home.filePath("settings"));
        UiHost::Start(*m_application);
    }

 private:
    QTemporaryDir m_home;
    std::optional<QApplication> m_application;
};
