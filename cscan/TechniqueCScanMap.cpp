#include "cscan/TechniqueCScanMap.h"

#include "cscan/EchoTrail.h"
#include "cscan/MapLevels.h"
#include "setup/ScanSetup.h"

namespace {

void KeepLower(uint8_t& kept, uint8_t level) {
    kept = std::min(kept, level);
}

void KeepLower(std::span<uint8_t> kept, std::span<const uint8_t> levels) {
    const size_t count = std::min(kept.size(), levels.size());
    for (size_t i = 0; i < count; ++i) KeepLower(kept[i], levels[i]);
}

}  // namespace

CTechniqueCScanMap::CTechniqueCScanMap(ScanSetup& setup, const CScanGrid& grid)
    : CLevelStrip({.kind = StripKind::Setup, .setup = &setup, .side = setup.GetSide()}) {
    Reset(grid);
}

void CTechniqueCScanMap::SetDacMode(bool on) {
    m_dacMode = on && GetScanSetup()->GetDacMode() == CPulrec::DacOn;
}

void CTechniqueCScanMap::OnReset() {
    const CBaseMeasure& measure = *GetScanSetup()->GetMeasure();
    m_gateStart = measure.GetValue(CBaseMeasure::aStart);
    m_gateThreshold = measure.GetValue(CBaseMeasure::aThreshold);
    SetSampleCount(GetScanSetup()->GetShotTable().GetTotalSamples());
}

// --- Samples

void CTechniqueCScanMap::MergeSamples(std::span<int16_t> kept, std::span<const int16_t> passed) const {
    if (GetScanSetup()->GetPulrec()->GetIntValue(CPulrec::Display) == CPulrec::DisplayRf)
        for (size_t i = 0; i < kept.size(); ++i)
            kept[i] = std::abs(passed[i]) > std::abs(kept[i]) ? passed[i] : kept[i];
    else
        for (size_t i = 0; i < kept.size(); ++i) kept[i] = std::max(kept[i], passed[i]);
}

void CTechniqueCScanMap::ApplyGainChange(std::span<int16_t> samples) const {
    const CPulrec& pulrec = *GetScanSetup()->GetPulrec();
    if (pulrec.IsGainChangeOn() && pulrec.GetGainChangeDb() != 0)
        pulrec.ProcessAScan(samples.data(), samples.data(), int(samples.size()), 0);
}

// --- Levels

void CTechniqueCScanMap::ForgetProjections() {
    m_finder.emplace(*GetScanSetup());
    m_amplitudes.assign(RowStart(GetGrid().positionCount), NoData);
    m_distances = m_amplitudes;
}

// West is at the left of every strip.
std::optional<int> CTechniqueCScanMap::FindIndexCell(float place) const {
    const CScanGrid& grid = GetGrid();
    const bool isWest = GetSide() == SideWest;
    const float start = isWest ? grid.westIndexStart : grid.eastIndexStart;
    if (!(place >= start && place <= start + grid.indexExtent)) return std::nullopt;
    const int cell = CScanVolume::CellAt((place - start) / grid.indexCellSize, grid.indexCellCount);
    return isWest ? cell : grid.indexCellCount - 1 - cell;
}

void CTechniqueCScanMap::ProjectLine(int line) {
    const CScanGrid& grid = GetGrid();
    const float depthStart = GetOwnDepthStart(grid, *GetScanSetup());
    const auto samples = GetLineSamples(line);
    const auto keep = [&](const CellEcho& echo) {
        const size_t place = RowStart(line) + size_t(echo.index);
        KeepLower((echo.kind == HitCrossing ? m_distances : m_amplitudes)[place], echo.level);
    };
    EchoTrail trail(grid.indexCellSize, grid.depthCellSize);
    for (int beam = 0; beam < m_finder->GetBeamCount(); ++beam) {
        trail.StartBeam();
        for (const HIT_RECORD& hit : m_finder->Find(beam, samples)) {
            const std::optional<int> index = FindIndexCell(hit.indexPosition);
            if (!index) continue;
            const int depth = CScanVolume::CellAt((hit.depth - depthStart) / grid.depthCellSize, grid.depthCellCount);
            const uint8_t level = hit.kind == HitCrossing ? GetDistanceLevel(hit.depth, depthStart, grid.depthExtent)
                                                          : m_finder->GetLevel(beam, hit, m_dacMode);
            const CellEcho echo{hit.kind, m_finder->GetPath(beam, hit), *index, depth, level};
            keep(echo);
            std::ranges::for_each(trail.Add(echo), keep);
        }
    }
}

void CTechniqueCScanMap::CopyLine(int to, int from) {
    std::copy_n(&m_amplitudes[RowStart(from)], RowStart(1), &m_amplitudes[RowStart(to)]);
    std::copy_n(&m_distances[RowStart(from)], RowStart(1), &m_distances[RowStart(to)]);
}

void CTechniqueCScanMap::MergeLine(std::span<uint8_t> indexCells, int line, bool amplitude) const {
    if (!HasLine(line)) return;
    KeepLower(indexCells, std::span(amplitude ? m_amplitudes : m_distances).subspan(RowStart(line), RowStart(1)));
}

CScanVolume CTechniqueCScanMap::MakeMapVolume() const {
    const CScanGrid& grid = GetGrid();
    CScanVolume volume = MakeScanVolume(grid);
    volume.indexStart = GetSide() == SideWest ? grid.westIndexStart : grid.eastIndexStart;
    volume.depthStart = GetOwnDepthStart(grid, *GetScanSetup());
    return volume;
}

// As a map of this strip shows them, or one flaw would have two depths. What lies beside the depths counts here, too,
// as on the strip.
void CTechniqueCScanMap::MergeCells(std::span<uint8_t> cells) const {
    CScanVolume volume = MakeMapVolume();
    const auto records = GetPositionRecords();
    volume.positions.assign(records.begin(), records.end());
    MapLevels levels;
    const bool paint = levels.Prepare(*GetScanSetup(), volume);
    levels.Project(*GetScanSetup(), volume,
                   {.beamCount = m_finder->GetBeamCount(),
                    .depthStart = std::numeric_limits<float>::lowest(),
                    .depthEnd = std::numeric_limits<float>::max(),
                    .dac = m_dacMode,
                    .paint = paint});
    const auto column = size_t(volume.depthCellCount);
    for (int line = 0; line < volume.positionCount; ++line)
        for (int index = 0; index < volume.indexCellCount; ++index) {
            const int own = GetSide() == SideWest ? index : volume.indexCellCount - 1 - index;
            KeepLower(cells.subspan(volume.PlaceOf(line, index, 0), column),
                      std::span(&volume.At(line, own, 0), column));
        }
}

void CTechniqueCScanMap::MergeDistances(std::span<uint8_t> distances) const {
    for (int line = 0; line < GetGrid().positionCount; ++line)
        MergeLine(distances.subspan(RowStart(line), RowStart(1)), line, false);
}
