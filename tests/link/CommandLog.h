// Stands in for the connection: keeps every command that goes out, in queued mode also those to conventional channels.
#pragma once

#include <vector>

#include "base/InstrumentInfo.h"
#include "setup/DeviceLink.h"

class CommandLog : public CDeviceLink {
 public:
    struct Command {
        uint32_t code;
        std::vector<uint8_t> payload;

        template <class T>
        T At(size_t offset) const {
            T value{};
            if (offset + sizeof(T) <= payload.size()) std::memcpy(&value, payload.data() + offset, sizeof(T));
            return value;
        }
    };

    CommandLog() {
        SetQueuedMode(true);
        CDeviceLink::Set(this);
    }
    ~CommandLog() override { CDeviceLink::Set(nullptr); }

    bool IsUp() const override { return true; }
    bool SetBlocked(bool) override { return false; }
    void Send(uint32_t code, std::span<const uint8_t> payload) override {
        commands.push_back({code, {payload.begin(), payload.end()}});
    }

    Command Last(uint32_t code) const {
        const auto found = std::find_if(commands.rbegin(), commands.rend(), [=](auto& c) { return c.code == code; });
        return found == commands.rend() ? Command{0, {}} : *found;
    }

    std::vector<Command> commands;
};
