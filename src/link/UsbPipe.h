// The way to the external trigger box: a USB device that takes a request and gives a reply. Used by MCUSB; tests put a
// box of their own behind it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

class CUsbPipe {
 public:
    virtual ~CUsbPipe() = default;  // closes
    virtual bool Write(std::span<const uint8_t> bytes, int timeoutMs) = 0;
    // The number of bytes received; none on failure.
    virtual std::optional<int> Read(std::span<uint8_t> buffer, int timeoutMs) = 0;
    virtual bool IsGone() const = 0;  // it has to be opened anew: the device is absent, or fails again and again
};

enum class UsbState { Missing, Forbidden, Open };  // forbidden: this user hasn't the right to open it

class CUsbDriver {
 public:
    virtual ~CUsbDriver() = default;
    virtual UsbState Open(std::unique_ptr<CUsbPipe>& pipe) = 0;  // sets the pipe only when it is open
};

// Looks for a real box. Has to outlive the pipes that it opens.
std::unique_ptr<CUsbDriver> MakeUsbDriver();
