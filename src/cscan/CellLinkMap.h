// Views place an echo as if its beam ran straight on. This map knows for each cell of a scan volume in which cells an
// echo shown there lies when the beam is followed through its reflections, and carries levels over to them. Map views
// own one each and build it when a scan is shown.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class ScanSetup;
struct CScanVolume;

class CellLinkMap {
 public:
    struct Cell {
        int16_t index = 0, depth = 0;
        bool operator==(const Cell&) const = default;
    };

    // The volume must live as long as the map is used; when it gets another grid, the map is empty until it is built
    // again.
    void Build(const ScanSetup& setup, CScanVolume& volume);
    void Reset() { *this = {}; }

    bool Link(Cell shown, Cell real);  // false outside the grid
    std::span<const Cell> GetLinkedCells(int index, int depth) const;
    // Gives the level of a cell to the linked ones that hold a weaker one. How many these were; -1: there is no level.
    int PropagateCell(int index, int depth, int position) const;

 private:
    bool Has(int index, int depth) const;
    size_t IndexOf(int index, int depth) const;

    CScanVolume* m_volume = nullptr;
    int m_indexCells = 0, m_depthCells = 0;  // of the volume, when the map was built
    std::vector<std::vector<Cell>> m_cells;
};
