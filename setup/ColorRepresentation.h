// The colour settings of a scan set-up: palette type, and for the linear and the DAC display each the palette's steps,
// its limits and a table of the operator's own colours. Every scan set-up owns one; views read it, the palette editor
// changes it. No setter accepts limits that a level formula could not divide by or take a logarithm of.
#pragma once

#include <QString>

#include "setup/LevelLimits.h"
#include "setup/PaletteBuilder.h"

class FileReader;
class FileWriter;

class CColorRepresentation {
 public:
    CColorRepresentation();
    CColorRepresentation(const CColorRepresentation&) = default;
    CColorRepresentation& operator=(const CColorRepresentation&) = default;
    void CopyFrom(const CColorRepresentation& other) { *this = other; }

    int GetPaletteNum() const { return m_paletteNum; }  // a PaletteType
    void SetPaletteNum(int type);                       // outside 0 to 5: ignored

    // Linear display. Colours 2-255, origin 0-255, interval 1-255; other values are clamped.
    int GetNumOfColors() const { return m_linear.colors; }
    int GetOriginColor() const { return m_linear.origin; }
    int GetInterval() const { return m_linear.interval; }
    void SetNumOfColors(int n) { m_linear.SetColors(n); }
    void SetOriginColor(int n) { m_linear.SetOrigin(n); }
    void SetInterval(int n) { m_linear.SetInterval(n); }

    // Display relative to the DAC curve.
    int GetNumOfColorsDac() const { return m_dac.colors; }
    int GetOriginColorDac() const { return m_dac.origin; }
    int GetIntervalDac() const { return m_dac.interval; }
    void SetNumOfColorsDac(int n) { m_dac.SetColors(n); }
    void SetOriginColorDac(int n) { m_dac.SetOrigin(n); }
    void SetIntervalDac(int n) { m_dac.SetInterval(n); }

    const LevelLimits& GetLimits(bool dac) const { return (dac ? m_dac : m_linear).limits; }
    bool SetLimits(const LevelLimits& limits);  // of the display that they are for. False: refused, nothing changed

    // The operator's own colours: used instead of the palette type while the flag is set; views show entries 0 to 252.
    // The count (0-255) says from how many bands the editor made the table.
    bool GetLinearCustomFlag() const { return m_linear.custom; }
    int GetLinearCustomCount() const { return m_linear.customCount; }
    const ColorTable& GetLinearCustomTable() const { return m_linear.table; }
    void SetLinearCustomFlag(bool on) { m_linear.custom = on; }
    void SetLinearCustomTable(const ColorTable& table, int count) { m_linear.SetTable(table, count); }

    bool GetDacCustomFlag() const { return m_dac.custom; }
    int GetDacCustomCount() const { return m_dac.customCount; }
    const ColorTable& GetDacCustomTable() const { return m_dac.table; }
    void SetDacCustomFlag(bool on) { m_dac.custom = on; }
    void SetDacCustomTable(const ColorTable& table, int count) { m_dac.SetTable(table, count); }

    // Values of their own under that key of the current user. Loading leaves as it is whatever is missing or unusable.
    void SaveToRegistry(const QString& key) const;
    void LoadFromRegistry(const QString& key);

    // The block inside set-up and result files. The custom tables are written for the scan modes 4 and 5 only.
    void WriteBlock(FileWriter& file, bool withTables) const;
    // Reads exactly one block. False: the colours stay as they were; a cut block or one of an unknown version also sets
    // the file's error flag, unusable limits don't.
    bool ReadBlock(FileReader& file);

 private:
    struct Display {
        int colors = 255;
        int origin = 1;
        int interval = 1;
        LevelLimits limits;
        bool custom = false;
        int customCount = 0;
        ColorTable table{};

        void SetColors(int n);
        void SetOrigin(int n);
        void SetInterval(int n);
        void SetTable(const ColorTable& colorTable, int count);
    };
    struct ValueNames;
    static const ValueNames LinearNames, DacNames;

    static void Save(class RegistryKey& key, const ValueNames& names, const Display& display);
    static void Load(const class RegistryKey& key, const ValueNames& names, Display& display);

    int m_paletteNum = PaletteColdToHot;
    Display m_linear{.limits = UsualLinearLimits};
    Display m_dac{.limits = UsualDacLimits};
};
