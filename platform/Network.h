// What the link to the instrument asks of the computer's network, beyond plain sockets.
#pragma once

#include <QHostAddress>
#include <chrono>
#include <vector>

class QTcpSocket;

class Network {
 public:
    // One for each network that the computer is in now, whatever its routes say.
    static std::vector<QHostAddress> GetBroadcastAddresses();
    static bool IsOwnAddress(const QHostAddress& address);

    // A connected socket that has heard nothing for `period` asks the other side, and again after each period. It fails
    // when `probes` of these questions stay without an answer. False: the system refuses.
    static bool KeepAlive(QTcpSocket& socket, std::chrono::seconds period, int probes);
};
