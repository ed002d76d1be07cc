#include "link/MCUSB.h"

UsbState MCUSB::Open() {
    return m_pipe ? UsbState::Open : m_driver->Open(m_pipe);
}

UsbState MCUSB::EnsureOpen() {
    std::lock_guard lock(m_mutex);
    return Open();
}

MCUSB::Result MCUSB::Transact(std::span<const uint8_t> request, std::span<uint8_t> reply, int timeoutMs) {
    std::lock_guard lock(m_mutex);
    if (Open() != UsbState::Open) return Result::Failed;
    std::optional<int> received;
    if (m_pipe->Write(request, timeoutMs)) received = m_pipe->Read(reply, timeoutMs);
    if (!received || *received > int(reply.size())) {
        if (!m_pipe->IsGone()) return Result::Failed;
        m_pipe.reset();
        return Result::Lost;
    }
    return *received == int(reply.size()) ? Result::Complete : Result::Short;
}
