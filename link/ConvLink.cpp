#include "link/ConvLink.h"

void ConvLink::Connect(const QString& host, uint16_t port, CClnSocket::StatusCallback onStatus,
                       CClnSocket::DataCallback onData, uint32_t codeBase) {
    Close();
    m_codeBase = codeBase;
    m_socket.reset(new CClnSocket);
    m_socket->ConnectTo(host, port, std::move(onStatus), std::move(onData));
}

void ConvLink::Send(uint32_t code, std::span<const uint8_t> payload) {
    if (m_socket) {
        m_socket->SendCommand(code + m_codeBase, payload);
    }
}

void ConvLink::Close() {
    if (m_socket) {
        m_socket->Disconnect();
        m_socket.reset();
    }
}
