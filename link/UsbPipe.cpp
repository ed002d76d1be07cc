#include "link/UsbPipe.h"

#include <QLibrary>
#include <cerrno>

namespace {

constexpr const char* Device = "vid_04d8&pid_fe0d";
constexpr const char* Endpoint = "\\MCHP_EP1";

// The library's operations. The program needs four of them; a library that lacks one of the others is another one.
struct UsbLibrary {
    using Handle = void*;
    using OpenFunction = Handle (*)(uint32_t instance, const char* device, const char* endpoint, uint32_t direction,
                                    uint32_t reserved);
    using TransferFunction = uint32_t (*)(Handle pipe, void* data, uint32_t length, uint32_t* moved,
                                          uint32_t timeoutMs);
    using CloseFunction = int (*)(Handle pipe);

    QLibrary library;
    OpenFunction open = nullptr;
    TransferFunction write = nullptr;
    TransferFunction read = nullptr;
    CloseFunction close = nullptr;

    bool Load() {
        library.setFileName(QStringLiteral("mpusbapi"));
        open = reinterpret_cast<OpenFunction>(library.resolve("_MPUSBOpen"));
        write = reinterpret_cast<TransferFunction>(library.resolve("_MPUSBWrite"));
        read = reinterpret_cast<TransferFunction>(library.resolve("_MPUSBRead"));
        close = reinterpret_cast<CloseFunction>(library.resolve("_MPUSBClose"));
        return open && write && read && close && library.resolve("_MPUSBGetDLLVersion") &&
               library.resolve("_MPUSBGetDeviceCount") && library.resolve("_MPUSBReadInt");
    }
};

class UsbLibraryPipe : public CUsbPipe {
 public:
    UsbLibraryPipe(std::shared_ptr<UsbLibrary> library, UsbLibrary::Handle handle)
        : m_library(std::move(library)), m_handle(handle) {}
    ~UsbLibraryPipe() override { m_library->close(m_handle); }

    bool Write(std::span<const uint8_t> bytes, int timeoutMs) override {
        uint32_t moved = 0;
        return Check(m_library->write(m_handle, const_cast<uint8_t*>(bytes.data()), uint32_t(bytes.size()), &moved,
                                      uint32_t(timeoutMs)));
    }
    std::optional<int> Read(std::span<uint8_t> buffer, int timeoutMs) override {
        uint32_t moved = 0;
        if (!Check(m_library->read(m_handle, buffer.data(), uint32_t(buffer.size()), &moved, uint32_t(timeoutMs)))) {
            return std::nullopt;
        }
        return int(moved);
    }
    bool IsGone() const override { return m_gone; }

 private:
    bool Check(uint32_t result) {
        m_gone = result == 0 && (errno == EBADF || errno == ENODEV || errno == ENXIO);
        return result != 0;
    }

    std::shared_ptr<UsbLibrary> m_library;
    UsbLibrary::Handle m_handle;
    bool m_gone = false;
};

class UsbLibraryDriver : public CUsbDriver {
 public:
    UsbLibraryDriver() : m_library(std::make_shared<UsbLibrary>()), m_loaded(m_library->Load()) {}

    std::unique_ptr<CUsbPipe> Open(bool forReading) override {
        if (!m_loaded) {
            return nullptr;
        }
        const UsbLibrary::Handle handle = m_library->open(0, Device, Endpoint, forReading ? 1 : 0, 0);
        if (reinterpret_cast<intptr_t>(handle) == -1) {
            return nullptr;
        }
        return std::make_unique<UsbLibraryPipe>(m_library, handle);
    }

 private:
    std::shared_ptr<UsbLibrary> m_library;
    bool m_loaded;
};

}  // namespace

std::unique_ptr<CUsbDriver> LoadUsbLibrary() {
    return std::make_unique<UsbLibraryDriver>();
}
