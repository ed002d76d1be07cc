// The application object: starts everything in order, runs the main dialog and shuts everything down again. `main` owns
// it.
#pragma once

#include <memory>
#include <optional>

#include "link/InstrumentSession.h"
#include "platform/EndSignal.h"
#include "platform/SystemInfo.h"

class CKORVELVorlApp {
 public:
    CKORVELVorlApp();
    ~CKORVELVorlApp();

    // False: a message has told why the program can't run.
    bool Start();
    int Run();

 private:
    void FindModes();
    void PrepareFolders();

    std::optional<EndSignal> m_endSignal;  // lives through the shut-down, which a second signal must not cut short
    std::unique_ptr<SingleInstance> m_instance;
    std::unique_ptr<InstrumentSession> m_session;
};
