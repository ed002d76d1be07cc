// Answers the program's search for instruments (UDP) with name and state. Owned by main; asks the session whether a
// client is connected.
#pragma once

#include <QUdpSocket>
#include <functional>

namespace sim {

class Log;
struct Settings;

class Discovery {
 public:
    Discovery(Settings& settings, Log& log, std::function<bool()> isConnected);

    // Binds the model's port; false when it is taken.
    bool Open();

 private:
    void OnDatagrams();
    QByteArray MakeReply() const;
    void SendBadReplies(const QHostAddress& address, uint16_t port);

    Settings& m_settings;
    Log& m_log;
    std::function<bool()> m_isConnected;
    QUdpSocket m_socket;
};

}  // namespace sim
