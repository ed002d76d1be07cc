#include "link/ConvLink.h"

void ConvLink::Connect(const QString& host, uint16_t port, CClnSocket::StatusCallback onStatus,
                       CClnSocket::DataCallback onData, uint32_t codeBase) {
    m_codeBase = codeBase;
    m_socket.MakeNew().ConnectTo(host, port, std::move(onStatus), std::move(onData));
}

void ConvLink::Send(uint32_t code, std::span<const uint8_t> payload) {
    if (m_socket) {
        m_socket->SendCommand(code + m_codeBase, payload);
    }
}
