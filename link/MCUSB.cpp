#include "link/MCUSB.h"

bool MCUSB::Open() {
    if (m_write && m_read) {
        return true;
    }
    m_write = m_driver->Open(false);
    m_read = m_driver->Open(true);
    if (!m_write || !m_read) {
        m_write.reset();
        m_read.reset();
        return false;
    }
    return true;
}

void MCUSB::CloseWhenGone() {
    if ((m_write && m_write->IsGone()) || (m_read && m_read->IsGone())) {
        m_write.reset();
        m_read.reset();
    }
}

bool MCUSB::EnsureOpen() {
    std::lock_guard lock(m_mutex);
    return Open();
}

MCUSB::Result MCUSB::Transact(std::span<const uint8_t> request, std::span<uint8_t> reply, int timeoutMs) {
    std::lock_guard lock(m_mutex);
    if (!Open()) {
        return Result::Failed;
    }
    std::optional<int> received;
    if (m_write->Write(request, timeoutMs)) {
        received = m_read->Read(reply, timeoutMs);
    }
    if (!received || *received > int(reply.size())) {
        CloseWhenGone();
        return Result::Failed;
    }
    return *received == int(reply.size()) ? Result::Complete : Result::Short;
}
