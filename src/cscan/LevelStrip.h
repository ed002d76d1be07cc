// The strips that show levels of cells across the weld: that of a set-up, and the overlap of such strips. The
// collection gives them their colours, merges them, and hands their cells to the mark dialog.
#pragma once

#include "cscan/ScanVolume.h"
#include "cscan/Strip.h"

class CLevelStrip : public CBaseCScan {
 public:
    // Overlaps leave out a strip without this flag, at once.
    void SetInOverlap(bool on) {
        m_inOverlap = on;
        MarkAllStale();
    }
    bool IsInOverlap() const { return m_inOverlap; }

    // Copies as of now. Those of an overlap hold all of its sources, flagged or not.
    CScanVolume GetCellVolume() const;              // without A-scans
    std::vector<uint8_t> GetDistanceTable() const;  // one level for each line and index cell; Background: not scanned

    // Each keeps the lower of what it finds and the strip's own level.
    virtual void MergeLine(std::span<uint8_t> indexCells, int line, bool amplitude) const = 0;  // as the picture has it
    virtual void MergeCells(std::span<uint8_t> cells) const = 0;
    virtual void MergeDistances(std::span<uint8_t> distances) const = 0;
    virtual uint64_t GetMergedRevision() const { return GetRevision(); }  // with that of its sources

 protected:
    using CBaseCScan::CBaseCScan;

    void RenderLine(std::span<uint8_t> row, int line, bool amplitude) const override;

 private:
    bool m_inOverlap = true;
    mutable std::vector<uint8_t> m_line;  // kept for its memory
};
