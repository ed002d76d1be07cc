// The way to the external trigger box: two one-way pipes of a USB library that is loaded at run time and may be
// missing. Used by MCUSB; tests put a box of their own behind it.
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
    virtual bool IsGone() const = 0;  // the last failure was the device's absence
};

class CUsbDriver {
 public:
    virtual ~CUsbDriver() = default;
    virtual std::unique_ptr<CUsbPipe> Open(bool forReading) = 0;  // none: no box
};

// The real library; without it no pipe ever opens.
std::unique_ptr<CUsbDriver> LoadUsbLibrary();
