// Hands the file of a scan to the separate office program: announces it, and publishes its path when a running program
// answers; else starts one with it. The result review owns one and passes its messages on. No window.
#pragma once

#include <QTimer>
#include <chrono>
#include <functional>

#include "platform/WindowHandle.h"

class HandOver {
 public:
    enum Code { FileReady = 101, PathPublished = 102, PathWanted = 103 };  // first parameter of the registered message

    // Paths are native ones.
    struct Transport {
        std::function<void(Code)> broadcast;
        std::function<void(const QString&path)> publish, start;
    };

    HandOver();  // through the system
    HandOver(Transport transport, std::chrono::milliseconds patience);

    void Offer(const QString& path);           // in place of one that still waits
    bool OnMessage(int message, WParam code);  // true: it was the registered one

 private:
    Transport m_transport;
    QTimer m_wait;
    QString m_path;
};

// In the data root. The extension of the technique takes the place of a set-up file's.
QString GetHandOverPath(const QString& scanName, int scanKind);
