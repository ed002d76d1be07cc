#include "setup/ColorRepresentation.h"

#include <algorithm>

#include "platform/File.h"
#include "platform/Registry.h"

struct CColorRepresentation::ValueNames {
    const char *colors, *origin, *interval, *minimum, *maximum, *custom, *customCount, *table;
};
const CColorRepresentation::ValueNames CColorRepresentation::LinearNames = {
    "NumOfColors", "OriginColor", "Interval", "MinDB", "MaxDB", "Custom", "CustomCount", "CustomTable"};
const CColorRepresentation::ValueNames CColorRepresentation::DacNames = {
    "NumOfColorsDAC", "OriginColorDAC", "IntervalDAC",    "MinDBDAC",
    "MaxDBDAC",       "CustomDAC",      "CustomCountDAC", "CustomTableDAC"};

namespace {

constexpr uint16_t BlockVersion = 1;

}  // namespace

void CColorRepresentation::Display::SetColors(int n) {
    colors = std::clamp(n, 2, 255);
}

void CColorRepresentation::Display::SetOrigin(int n) {
    origin = std::clamp(n, 0, 255);
}

void CColorRepresentation::Display::SetInterval(int n) {
    interval = std::clamp(n, 1, 255);
}

void CColorRepresentation::Display::SetTable(const ColorTable& colorTable, int count) {
    table = colorTable;
    customCount = std::clamp(count, 0, 255);
}

CColorRepresentation::CColorRepresentation() {
    m_linear.table = m_dac.table = BuildPalette(PaletteColdToHot, 255, 1, 1);
}

void CColorRepresentation::SetPaletteNum(int type) {
    if (type >= 0 && type < PaletteTypeCount) m_paletteNum = type;
}

bool CColorRepresentation::SetLimits(const LevelLimits& limits) {
    if (!limits.AreUsable()) return false;
    (limits.dac ? m_dac : m_linear).limits = limits;
    return true;
}

// --- Settings

void CColorRepresentation::Save(RegistryKey& key, const ValueNames& names, const Display& display) {
    key.WriteDword(names.colors, static_cast<uint32_t>(display.colors));
    key.WriteDword(names.origin, static_cast<uint32_t>(display.origin));
    key.WriteDword(names.interval, static_cast<uint32_t>(display.interval));
    key.WriteText(names.minimum, QString::number(display.limits.lower, 'g', 9));
    key.WriteText(names.maximum, QString::number(display.limits.upper, 'g', 9));
    key.WriteDword(names.custom, display.custom);
    key.WriteDword(names.customCount, static_cast<uint32_t>(display.customCount));
    key.WriteBinary(names.table, QByteArray(reinterpret_cast<const char*>(display.table.data()), sizeof(ColorTable)));
}

void CColorRepresentation::SaveToRegistry(const QString& key) const {
    RegistryKey values = Registry::Create(key);
    values.WriteDword("ColorPaletteNum", static_cast<uint32_t>(m_paletteNum));
    Save(values, LinearNames, m_linear);
    Save(values, DacNames, m_dac);
}

void CColorRepresentation::Load(const RegistryKey& key, const ValueNames& names, Display& display) {
    const auto number = [&key](const char* name, uint32_t lowest, int& value) {
        const auto stored = key.ReadDword(name);
        if (stored && *stored >= lowest && *stored <= 255) value = static_cast<int>(*stored);
    };
    number(names.colors, 2, display.colors);
    number(names.origin, 0, display.origin);
    number(names.interval, 1, display.interval);
    // Without its table a set flag would show colours that nobody chose.
    const auto table = key.ReadBinary(names.table);
    if (!table || table->size() != static_cast<qsizetype>(sizeof(ColorTable))) return;
    std::memcpy(display.table.data(), table->constData(), sizeof(ColorTable));
    number(names.customCount, 0, display.customCount);
    if (const auto custom = key.ReadDword(names.custom); custom && *custom <= 1) display.custom = *custom == 1;
}

void CColorRepresentation::LoadFromRegistry(const QString& key) {
    const auto values = Registry::Open(key);
    if (!values) return;
    if (const auto type = values->ReadDword("ColorPaletteNum"); type && *type < PaletteTypeCount)
        m_paletteNum = static_cast<int>(*type);
    Load(*values, LinearNames, m_linear);
    Load(*values, DacNames, m_dac);

    const auto read = [&values](const char* name, float& limit) {
        bool ok = false;
        const float value = values->Text(name).toFloat(&ok);
        if (ok) limit = value;
    };
    for (const bool dac : {false, true}) {
        const ValueNames& names = dac ? DacNames : LinearNames;
        LevelLimits limits = GetLimits(dac);
        read(names.minimum, limits.lower);
        read(names.maximum, limits.upper);
        SetLimits(limits);
    }
}

// --- Files

void CColorRepresentation::WriteBlock(FileWriter& file, bool withTables) const {
    file.Write<uint16_t>(BlockVersion);
    file.Write<uint16_t>(withTables);
    file.Write<int32_t>(m_paletteNum);
    for (const Display* display : {&m_linear, &m_dac}) {
        file.Write<int32_t>(display->colors);
        file.Write<int32_t>(display->origin);
        file.Write<int32_t>(display->interval);
        file.Write<float>(display->limits.lower);
        file.Write<float>(display->limits.upper);
    }
    for (const Display* display : {&m_dac, &m_linear}) {
        file.Write<int32_t>(display->custom);
        file.Write<int32_t>(display->customCount);
    }
    if (!withTables) return;
    file.WriteArray(std::span<const ColorRef>(m_dac.table));
    file.WriteArray(std::span<const ColorRef>(m_linear.table));
}

bool CColorRepresentation::ReadBlock(FileReader& file) {
    if (file.Read<uint16_t>() != BlockVersion) {
        file.Fail();
        return false;
    }
    const bool withTables = file.Read<uint16_t>() != 0;

    CColorRepresentation read;
    read.SetPaletteNum(file.Read<int32_t>());
    bool usable = true;
    for (Display* display : {&read.m_linear, &read.m_dac}) {
        display->SetColors(file.Read<int32_t>());
        display->SetOrigin(file.Read<int32_t>());
        display->SetInterval(file.Read<int32_t>());
        display->limits.lower = file.Read<float>();
        display->limits.upper = file.Read<float>();
        usable &= display->limits.AreUsable();
    }
    for (Display* display : {&read.m_dac, &read.m_linear}) {
        display->custom = file.Read<int32_t>() != 0 && withTables;
        display->customCount = std::clamp(file.Read<int32_t>(), 0, 255);
    }
    if (withTables) {
        file.ReadArray(std::span<ColorRef>(read.m_dac.table));
        file.ReadArray(std::span<ColorRef>(read.m_linear.table));
    }
    if (!file.Ok() || !usable) return false;
    *this = read;
    return true;
}
