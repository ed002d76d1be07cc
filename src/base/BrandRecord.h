// The brand record "KVIN60.dat": tells on which instrument's own computer the program runs, if on any. Read at start-up
// and by the installer; nothing here writes it.
#pragma once

#include <QString>
#include <array>
#include <cstdint>

struct BrandRecord {
    int32_t modelCode = 0;
    std::array<QString, 3> texts;
    int32_t flag = 0;
    uint32_t value = 0;

    bool IsInstrument() const { return modelCode == 10 || modelCode == 115; }
};

// An empty path means the file in the system folder. False for a missing, foreign or damaged file; the record stays
// then.
bool ReadBrandRecord(BrandRecord& record, const QString& path = {});
