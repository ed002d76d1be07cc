// Reads the instrument's answers about its position encoders, which arrive with WMU_ENCODER_NAMES and WMU_ENCODER_LIST
// as address and length, for the screens that get these. Damaged answers give what is complete in them.
#pragma once

#include <QString>
#include <cstdint>
#include <span>
#include <vector>

struct EncoderEntry {
    QString name;
    float mmPerTick = 0;
};

std::vector<QString> ReadEncoderNames(std::span<const uint8_t> payload);
std::vector<EncoderEntry> ReadEncoderList(std::span<const uint8_t> payload);

// The payload of a data message, from its two parameters.
inline std::span<const uint8_t> MessagePayload(quintptr address, qintptr length) {
    return {reinterpret_cast<const uint8_t*>(address), size_t(length)};
}
