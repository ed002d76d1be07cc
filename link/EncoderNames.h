// Reads the instrument's answers about its position encoders, which arrive with WMU_ENCODER_NAMES and WMU_ENCODER_LIST
// (`EncoderNamesAnswer`, `EncoderListAnswer`), for the screens that get these. Damaged answers give what is complete in
// them.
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
