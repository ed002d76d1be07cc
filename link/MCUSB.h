// The pair of pipes to the external trigger box: one for requests, one for replies, open together or not at all. Whole
// transactions exclude each other, so settings from a dialog never mix with the poller's questions. Owned by
// the trigger box.
#pragma once

#include <memory>
#include <mutex>
#include <span>

#include "link/UsbPipe.h"

class MCUSB {
 public:
    explicit MCUSB(std::unique_ptr<CUsbDriver> driver) : m_driver(std::move(driver)) {}

    enum class Result { Failed = 0, Complete = 1, Short = 2 };

    // Opens the pipes when needed. What a reply lacks stays as it was in the buffer.
    Result Transact(std::span<const uint8_t> request, std::span<uint8_t> reply, int timeoutMs);
    bool EnsureOpen();

 private:
    bool Open();  // with the lock held, as the next
    void CloseWhenGone();

    std::unique_ptr<CUsbDriver> m_driver;
    std::mutex m_mutex;
    std::unique_ptr<CUsbPipe> m_write;
    std::unique_ptr<CUsbPipe> m_read;
};
