// Requests to the external trigger box and its replies. Whole transactions exclude each other, so settings from a
// dialog never mix with the poller's questions. Owned by the trigger box.
#pragma once

#include <memory>
#include <mutex>
#include <span>

#include "link/UsbPipe.h"

class MCUSB {
 public:
    explicit MCUSB(std::unique_ptr<CUsbDriver> driver) : m_driver(std::move(driver)) {}

    enum class Result { Failed = 0, Complete = 1, Short = 2, Lost = 3 };  // lost: the pipe was closed by this failure

    // Opens the pipe when needed. What a reply lacks stays as it was in the buffer.
    Result Transact(std::span<const uint8_t> request, std::span<uint8_t> reply, int timeoutMs);
    UsbState EnsureOpen();

 private:
    UsbState Open();  // with the lock held

    std::unique_ptr<CUsbDriver> m_driver;
    std::mutex m_mutex;
    std::unique_ptr<CUsbPipe> m_pipe;
};
