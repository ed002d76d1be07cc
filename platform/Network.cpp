#include "platform/Network.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <QNetworkInterface>
#include <QTcpSocket>

std::vector<QHostAddress> Network::GetBroadcastAddresses() {
    constexpr int LongestPrefix = 30;  // smaller networks have no address to spare
    std::vector<QHostAddress> addresses;
    for (const QNetworkInterface& card : QNetworkInterface::allInterfaces()) {
        if (!card.flags().testFlags(QNetworkInterface::IsUp | QNetworkInterface::CanBroadcast)) continue;
        for (const QNetworkAddressEntry& entry : card.addressEntries()) {
            if (entry.ip().protocol() != QAbstractSocket::IPv4Protocol || entry.prefixLength() > LongestPrefix)
                continue;
            // Computed: an address that was set by hand often names none.
            addresses.emplace_back(entry.ip().toIPv4Address() | ~entry.netmask().toIPv4Address());
        }
    }
    return addresses;
}

bool Network::IsOwnAddress(const QHostAddress& address) {
    return QNetworkInterface::allAddresses().contains(address);
}

bool Network::KeepAlive(QTcpSocket& socket, std::chrono::seconds period, int probes) {
    const auto set = [&](int level, int option, int value) {
        return setsockopt(static_cast<int>(socket.socketDescriptor()), level, option, &value, sizeof(value)) == 0;
    };
    const auto seconds = static_cast<int>(period.count());
    return set(IPPROTO_TCP, TCP_KEEPIDLE, seconds) && set(IPPROTO_TCP, TCP_KEEPINTVL, seconds) &&
           set(IPPROTO_TCP, TCP_KEEPCNT, probes) && set(SOL_SOCKET, SO_KEEPALIVE, 1);
}
