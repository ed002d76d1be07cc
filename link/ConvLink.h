// The command link to conventional channels that sit behind a port of their own. No present instrument has them there:
// the program never connects it, and what is sent in direct mode ends here. Owned by the instrument session.
#pragma once

#include "link/ClnSocket.h"

class ConvLink {
 public:
    void Connect(const QString& host, uint16_t port, CClnSocket::StatusCallback onStatus,
                 CClnSocket::DataCallback onData, uint32_t codeBase);
    void Send(uint32_t code, std::span<const uint8_t> payload);
    bool IsConnected() const { return bool(m_socket); }  // since Connect, whether or not the other side answered
    void Close() { m_socket.Close(); }

 private:
    ClnSocketOwner m_socket;
    uint32_t m_codeBase = 0;  // added to every code
};
