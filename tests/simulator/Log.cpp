#include "Log.h"

#include <cstdio>

namespace sim {

Log::Log() {
    m_clock.start();
}

void Log::Frame(const char* socket, uint32_t code, const QByteArray& payload) {
    if (m_quiet) return;
    Write(QStringLiteral("%1 0x%2 %3 %4")
              .arg(QLatin1String(socket))
              .arg(code, 4, 16, QLatin1Char('0'))
              .arg(payload.size())
              .arg(QString::fromLatin1(payload.left(32).toHex(' '))));
}

void Log::Violation(const QString& text) {
    ++m_violations;
    Write(QStringLiteral("VIOLATION ") + text);
}

void Log::Note(const QString& text) {
    if (!m_quiet) Write(QStringLiteral("note ") + text);
}

void Log::Write(const QString& line) {
    std::printf("%lld %s\n", static_cast<long long>(m_clock.elapsed()), line.toUtf8().constData());
    std::fflush(stdout);
}

}  // namespace sim
