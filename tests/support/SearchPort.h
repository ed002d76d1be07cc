// The program searches for instruments from a fixed port. A test that lets it do so makes one of these before: it waits
// until nobody else on the network has one. In a network of its own (support/own-network) there is nobody else.
#pragma once

#include <sys/file.h>

#include <QFile>

class SearchPort {
 public:
    SearchPort() {
        if (!m_network.open(QIODevice::ReadOnly) || flock(m_network.handle(), LOCK_EX) != 0)
            qFatal("Nobody can wait for the search port here");
    }

 private:
    QFile m_network{"/proc/self/ns/net"};
};
