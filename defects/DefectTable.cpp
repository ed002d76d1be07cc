#include "defects/DefectTable.h"

#include <bit>
#include <functional>
#include <numeric>
#include <set>

namespace {

int ThresholdOf(const LevelRule& levels) {
    return std::clamp(levels.threshold, 0, int{NoData});
}

// Adds up the amplitudes of the cells of one defect after the other.
class Tally {
 public:
    explicit Tally(const LevelRule& levels) : m_floor(levels.dac ? -40 : 0) {
        for (size_t level = 0; level < m_decibels.size(); ++level)
            m_decibels[level] = float(levels.GetLimits().DecibelAt(double(level) / int{NoData}));
    }

    void Add(uint8_t level) {
        ++m_count;
        m_sum += double(m_decibels[level]);
        m_peak = std::max(m_peak, m_decibels[level]);
    }
    void MoveInto(DEFECT_RECORD& defect) {
        defect.mean = m_count ? float(std::exchange(m_sum, 0) / m_count) : 0;
        defect.peak = std::exchange(m_peak, m_floor);
        defect.cellCount = std::exchange(m_count, 0);
    }

 private:
    std::array<float, NoData> m_decibels{};
    float m_floor;  // dB: no peak is lower
    float m_peak = m_floor;
    double m_sum = 0;
    int m_count = 0;
};

void Include(CellBox& box, const CellBox& other) {
    box = {std::min(box.lengthFrom, other.lengthFrom), std::max(box.lengthTo, other.lengthTo),
           std::min(box.widthFrom, other.widthFrom),   std::max(box.widthTo, other.widthTo),
           std::min(box.depthFrom, other.depthFrom),   std::max(box.depthTo, other.depthTo)};
}

// A bit for each cell.
class CellMarks {
 public:
    explicit CellMarks(size_t count) : m_bytes(count / 8 + 2) {}

    void Set(uint32_t place) { m_bytes[place / 8] |= uint8_t(1 << place % 8); }
    void Clear(uint32_t place) { m_bytes[place / 8] &= uint8_t(~(1 << place % 8)); }
    // The marks from that place on, the first in the lowest bit.
    unsigned GetThree(uint32_t place) const {
        const uint8_t* const bytes = &m_bytes[place / 8];
        return unsigned(bytes[0] | bytes[1] << 8) >> place % 8 & 7;
    }
    // None is set before `from`.
    std::optional<uint32_t> FindFirst(uint32_t from) const {
        const auto byte = std::find_if(m_bytes.begin() + from / 8, m_bytes.end(), std::identity());
        if (byte == m_bytes.end()) return std::nullopt;
        return uint32_t((byte - m_bytes.begin()) * 8 + std::countr_zero(*byte));
    }

 private:
    std::vector<uint8_t> m_bytes;
};

// A cell of the weld's section, whatever its position.
struct SectionCell {
    int width, depth;
};

struct Region {
    DEFECT_RECORD defect;
    std::vector<SectionCell> section;  // each once
};

// Cells that touch, if only at a corner. Its marks have a spare cell on all sides, so every cell has 26 neighbours.
class RegionFinder {
 public:
    RegionFinder(const CScanVolume& volume, const LevelRule& levels)
        : m_volume(volume),
          m_tally(levels),
          m_row(uint32_t(volume.depthCellCount + 2)),
          m_plane(m_row * uint32_t(volume.indexCellCount + 2)),
          m_free(size_t(m_plane) * size_t(volume.positionCount + 2)),
          m_seeds(m_plane) {
        const int threshold = ThresholdOf(levels);
        for (int position = 0; position < volume.positionCount; ++position)
            for (int index = 0; index < volume.indexCellCount; ++index) {
                const uint8_t* cells = &volume.At(position, index, 0);
                const uint32_t first = uint32_t(position + 1) * m_plane + uint32_t(index + 1) * m_row + 1;
                for (int depth = 0; depth < volume.depthCellCount; ++depth)
                    if (cells[depth] < threshold) m_free.Set(first + uint32_t(depth));
            }
    }

    // In the order of their first cells, and so of `lengthFrom`.
    std::vector<Region> FindAll() {
        std::vector<Region> regions;
        for (auto seed = m_free.FindFirst(0); seed; seed = m_free.FindFirst(*seed)) regions.push_back(Grow(*seed));
        return regions;
    }

 private:
    CellBox CellAt(uint32_t place) const {
        const int position = int(place / m_plane), index = int(place % m_plane / m_row), depth = int(place % m_row);
        return {position - 1, position, index - 1, index, depth - 1, depth};
    }

    // Wave by wave: only the front waits.
    Region Grow(uint32_t seed) {
        Region region{{.box = CellAt(seed)}, {}};
        Take(seed);
        while (!m_next.empty()) {
            m_wave.swap(m_next);
            m_next.clear();
            for (const uint32_t place : m_wave) {
                const CellBox cell = CellAt(place);
                Include(region.defect.box, cell);
                if (std::exchange(m_seeds[place % m_plane], seed) != seed)
                    region.section.push_back({cell.widthFrom, cell.depthFrom});
                m_tally.Add(m_volume.At(cell.lengthFrom, cell.widthFrom, cell.depthFrom));
                TakeNeighbours(place);
            }
        }
        m_tally.MoveInto(region.defect);
        return region;
    }

    void Take(uint32_t place) {
        m_free.Clear(place);
        m_next.push_back(place);
    }

    void TakeNeighbours(uint32_t place) {
        for (const uint32_t plane : {place - m_plane, place, place + m_plane})
            for (const uint32_t row : {plane - m_row, plane, plane + m_row})
                for (unsigned marks = m_free.GetThree(row - 1); marks != 0; marks &= marks - 1)
                    Take(row - 1 + uint32_t(std::countr_zero(marks)));
    }

    const CScanVolume& m_volume;
    Tally m_tally;
    uint32_t m_row, m_plane;
    CellMarks m_free;               // strong enough, and in no region yet
    std::vector<uint32_t> m_seeds;  // by the section's cells: of the last region that has them
    std::vector<uint32_t> m_wave, m_next;
};

// How many cells lie between two runs; below 0: how many they share.
int GapBetween(int from, int to, int otherFrom, int otherTo) {
    return std::max(from, otherFrom) - std::min(to, otherTo);
}

int GapAlong(const CellBox& a, const CellBox& b) {
    return GapBetween(a.lengthFrom, a.lengthTo, b.lengthFrom, b.lengthTo);
}
int GapAcross(const CellBox& a, const CellBox& b) {
    return GapBetween(a.widthFrom, a.widthTo, b.widthFrom, b.widthTo);
}
int GapDown(const CellBox& a, const CellBox& b) {
    return GapBetween(a.depthFrom, a.depthTo, b.depthFrom, b.depthTo);
}

constexpr int Reach = 2;  // pieces and tips with so many free cells between them are of two flaws

bool AreInReach(const CellBox& a, const CellBox& b) {
    return GapAcross(a, b) < Reach && GapDown(a, b) < Reach;
}

bool AreWithin(int squaredDistance, const Region& a, const Region& b) {
    const CellBox& box = b.defect.box;
    return std::ranges::any_of(a.section, [&](const SectionCell& cell) {
        if (GapBetween(cell.width, cell.width + 1, box.widthFrom, box.widthTo) >= Reach) return false;
        if (GapBetween(cell.depth, cell.depth + 1, box.depthFrom, box.depthTo) >= Reach) return false;
        return std::ranges::any_of(b.section, [&](const SectionCell& other) {
            const int right = other.width - cell.width, below = other.depth - cell.depth;
            return right * right + below * below <= squaredDistance;
        });
    });
}

// In the weld's section a flaw is an arc across the beams. Far from the probe they lie so far apart that it breaks: its
// pieces follow each other, with one free cell between them, while the arcs of two flaws run side by side. Along the
// weld a flaw goes on in the same place of the section, after a gap of at most half its length.
bool AreOfOneFlaw(const Region& a, const Region& b) {
    constexpr int Touching = 1 + 1, OneCellBetween = 1 + 4, MostOverlap = 2;
    const CellBox &box = a.defect.box, &other = b.defect.box;
    const int along = GapAlong(box, other);
    if (2 * along > std::max(box.lengthTo - box.lengthFrom, other.lengthTo - other.lengthFrom)) return false;
    if (along > 0) return AreWithin(Touching, a, b);
    return std::min(GapAcross(box, other), GapDown(box, other)) >= -MostOverlap && AreWithin(OneCellBetween, a, b);
}

// The tips of a crack lie above one another, on the same length of the weld, and their echoes meet.
bool AreTipsOfOneCrack(const CellBox& a, const CellBox& b) {
    constexpr int MostBeside = 3;  // cells
    const int shorter = std::min(a.lengthTo - a.lengthFrom, b.lengthTo - b.lengthFrom);
    const int beside = std::abs(a.widthFrom + a.widthTo - b.widthFrom - b.widthTo);  // doubled, as of the middles
    return -2 * GapAlong(a, b) >= shorter && beside <= 2 * MostBeside && AreInReach(a, b);
}

// A beam hears a flaw beside its axis, too, and over detours: such echoes are about half as strong as the flaw's, or
// less, or have at most a third of their cells at each position.
bool IsFaintBeside(const DEFECT_RECORD& faint, const DEFECT_RECORD& strong) {
    constexpr float Weaker = 5;  // dB
    constexpr int64_t Smaller = 3;
    const auto lengthOf = [](const DEFECT_RECORD& defect) { return defect.box.lengthTo - defect.box.lengthFrom; };
    if (faint.peak + Weaker <= strong.peak) return true;
    return faint.peak <= strong.peak &&
           Smaller * faint.cellCount * lengthOf(strong) <= int64_t{strong.cellCount} * lengthOf(faint);
}

// The gap between them is at most half as long as the longer of the two.
bool AreNear(const CellBox& a, const CellBox& b) {
    const auto isNear = [](int from, int to, int otherFrom, int otherTo) {
        return 2 * GapBetween(from, to, otherFrom, otherTo) <= std::max(to - from, otherTo - otherFrom);
    };
    return isNear(a.widthFrom, a.widthTo, b.widthFrom, b.widthTo) &&
           isNear(a.depthFrom, a.depthTo, b.depthFrom, b.depthTo) &&
           isNear(a.lengthFrom, a.lengthTo, b.lengthFrom, b.lengthTo);
}

void Absorb(DEFECT_RECORD& defect, const DEFECT_RECORD& other) {
    const double sum = defect.cellCount * double(defect.mean) + other.cellCount * double(other.mean);
    defect.cellCount += other.cellCount;
    defect.mean = float(sum / defect.cellCount);
    defect.peak = std::max(defect.peak, other.peak);
    Include(defect.box, other.box);
}

// All that are near each other along the weld, and some more. The boxes are in the order of `lengthFrom`.
template <class Visit>
void ForPairs(const std::vector<CellBox>& boxes, const Visit& visit) {
    const size_t count = boxes.size();
    const auto lengthOf = [&](size_t i) { return boxes[i].lengthTo - boxes[i].lengthFrom; };
    std::vector<int> longestFrom(count + 1);
    for (size_t i = count; i-- > 0;) longestFrom[i] = std::max(lengthOf(i), longestFrom[i + 1]);
    for (size_t a = 0; a < count; ++a)
        for (size_t b = a + 1; b < count; ++b) {
            if (2 * (boxes[b].lengthFrom - boxes[a].lengthTo) > std::max(lengthOf(a), longestFrom[b])) break;
            visit(a, b);
        }
}

// Regions are compared as they were found, and what they were merged into only once that is done.
class Merger {
 public:
    explicit Merger(const std::vector<Region>& regions) : m_regions(regions), m_parents(regions.size()) {
        std::iota(m_parents.begin(), m_parents.end(), 0);
        for (const Region& region : regions) {
            m_defects.push_back(region.defect);
            m_boxes.push_back(region.defect.box);
        }
        JoinPieces();
        JoinFaintOnes();
        JoinTips();
    }
    std::vector<DEFECT_RECORD> GetDefects() const {
        std::vector<DEFECT_RECORD> defects;
        for (size_t i = 0; i < m_defects.size(); ++i)
            if (m_parents[i] == i) defects.push_back(m_defects[i]);
        return defects;
    }

 private:
    size_t RootOf(size_t i) {
        while (m_parents[i] != i) i = m_parents[i] = m_parents[m_parents[i]];
        return i;
    }
    void Join(size_t a, size_t b) {
        const size_t keeper = RootOf(a), absorbed = RootOf(b);
        if (keeper == absorbed) return;
        Absorb(m_defects[keeper], m_defects[absorbed]);
        m_parents[absorbed] = keeper;
    }

    void JoinPieces() {
        ForPairs(m_boxes, [&](size_t a, size_t b) {
            if (!AreInReach(m_boxes[a], m_boxes[b]) || RootOf(a) == RootOf(b)) return;
            if (AreOfOneFlaw(m_regions[a], m_regions[b])) Join(a, b);
        });
    }

    // Each goes to the strongest one beside it, so that it never joins two.
    void JoinFaintOnes() {
        std::vector<size_t> hosts(m_parents.size());
        std::iota(hosts.begin(), hosts.end(), 0);
        ForPairs(m_boxes, [&](size_t a, size_t b) {
            if (!AreNear(m_boxes[a], m_boxes[b])) return;
            size_t faint = RootOf(a), strong = RootOf(b);
            if (IsFaintBeside(m_defects[strong], m_defects[faint])) std::swap(faint, strong);
            if (!IsFaintBeside(m_defects[faint], m_defects[strong])) return;
            size_t& host = hosts[faint];
            if (host == faint || m_defects[strong].peak > m_defects[host].peak) host = strong;
        });
        for (size_t i = 0; i < hosts.size(); ++i) {
            size_t host = hosts[i];
            while (hosts[host] != host) host = hosts[host];
            if (host != i) Join(host, i);
        }
    }

    void JoinTips() {
        std::vector<size_t> places;
        for (size_t i = 0; i < m_parents.size(); ++i)
            if (m_parents[i] == i) places.push_back(i);
        std::ranges::stable_sort(places, {}, [&](size_t i) { return m_defects[i].box.lengthFrom; });
        std::vector<CellBox> boxes;
        for (const size_t i : places) boxes.push_back(m_defects[i].box);
        ForPairs(boxes, [&](size_t a, size_t b) {
            if (AreTipsOfOneCrack(boxes[a], boxes[b])) Join(places[a], places[b]);
        });
    }

    const std::vector<Region>& m_regions;
    std::vector<CellBox> m_boxes;  // of the regions
    std::vector<DEFECT_RECORD> m_defects;
    std::vector<size_t> m_parents;
};

}  // namespace

void MeasureDefect(DEFECT_RECORD& defect, const CScanVolume& volume, const LevelRule& levels) {
    Tally tally(levels);
    const int threshold = ThresholdOf(levels);
    const CellBox& box = defect.box;
    for (int position = box.lengthFrom; position < box.lengthTo; ++position)
        for (int index = box.widthFrom; index < box.widthTo; ++index)
            for (int depth = box.depthFrom; depth < box.depthTo; ++depth)
                if (const uint8_t level = volume.At(position, index, depth); level < threshold) tally.Add(level);
    tally.MoveInto(defect);
}

void CDefectTable::Detect(bool keepExisting) {
    if (!keepExisting) Clear();
    if (m_volume.cells.empty()) return;
    std::set<CellBox> listed;
    for (const DEFECT_RECORD& defect : m_defects) listed.insert(defect.box);
    const std::vector<Region> regions = RegionFinder(m_volume, m_levels).FindAll();
    for (const DEFECT_RECORD& defect : Merger(regions).GetDefects())
        if (!listed.contains(defect.box)) Append(defect);
}

DEFECT_RECORD& CDefectTable::Append(const DEFECT_RECORD& defect) {
    DEFECT_RECORD& appended = m_defects.emplace_back(defect);
    appended.number = int(m_defects.size());
    return appended;
}

DEFECT_RECORD& CDefectTable::Add(const CellBox& box) {
    DEFECT_RECORD& defect = Append({});
    Move(defect, box);
    return defect;
}

void CDefectTable::Move(DEFECT_RECORD& defect, const CellBox& box) {
    defect.box = box;
    defect.manual = true;
    MeasureDefect(defect, m_volume, m_levels);
}

void CDefectTable::Remove(DEFECT_RECORD& defect) {
    const int number = defect.number;
    m_defects.remove_if([number](const DEFECT_RECORD& other) { return other.number == number; });
    for (DEFECT_RECORD& other : m_defects)
        if (other.number > number) --other.number;
}

DEFECT_RECORD* CDefectTable::Find(int number) {
    if (number < 1 || number > std::ssize(m_defects)) return nullptr;
    return &*std::next(m_defects.begin(), number - 1);
}
