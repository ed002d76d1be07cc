// Text commands, one a line, each answered by one line: "ok ..." or "error ...". Tests and people steer the
// simulated instrument through it while it runs.
#pragma once

#include <QTcpServer>
#include <QTcpSocket>

namespace sim {

class Log;
class Session;
struct Settings;

class ControlPort {
 public:
    ControlPort(Settings& settings, Log& log, Session& session);

    bool Open();

 private:
    void OnConnection();
    void OnLine(QTcpSocket* client, const QString& line);
    QString Execute(const QString& verb, const QString& rest);
    QString DescribeReceived(const QString& code) const;
    void WaitForIdle(QTcpSocket* client, int triesLeft);

    Settings& m_settings;
    Log& m_log;
    Session& m_session;
    QTcpServer m_server;
};

}  // namespace sim
