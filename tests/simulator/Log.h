// What the simulated instrument saw, one line for each frame on standard output, and its count of breaches of the
// protocol, which becomes the program's exit code.
#pragma once

#include <QByteArray>
#include <QElapsedTimer>
#include <QString>
#include <cstdint>

namespace sim {

class Log {
 public:
    Log();

    void Frame(const char* socket, uint32_t code, const QByteArray& payload);
    void Violation(const QString& text);
    void Note(const QString& text);

    void SetQuiet(bool quiet) { m_quiet = quiet; }
    int GetViolationCount() const { return m_violations; }

 private:
    void Write(const QString& line);

    QElapsedTimer m_clock;
    int m_violations = 0;
    bool m_quiet = false;
};

}  // namespace sim
