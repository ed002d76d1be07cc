#include "defects/MarkStrength.h"

#include "cscan/ScanRecord.h"
#include "cscan/StripList.h"
#include "cscan/TechniqueCScanMap.h"
#include "defects/MarkEditor.h"
#include "setup/ColorRepresentation.h"

namespace {

LevelRule LevelsOf(const CTechniqueCScanMap& strip) {
    const CColorRepresentation& colors = *strip.GetScanSetup()->GetColorRepresentation();
    return {.dac = strip.GetDacMode(), .overDac = colors.GetLimits(true), .linear = colors.GetLimits(false)};
}

// On each of its lines the strip's probes have scanned and weren't found without contact.
bool IsTested(const CellBox& box, const CBaseCScan& strip, const CScanRecord& scan) {
    for (const auto& source : scan.strips) {
        const bool isMerged = strip.GetKind() == StripKind::Overlap && source->GetKind() == StripKind::Setup &&
                              (strip.GetSide() == NoSide || strip.GetSide() == source->GetSide());
        if (source.get() != &strip && !isMerged) continue;
        const std::vector<int16_t>& coupling = scan.coupling[PlaceOf(source->GetSide())];
        for (int line = box.lengthFrom; line < box.lengthTo; ++line)
            if (source->GetLineSamples(line).empty() || (!coupling.empty() && coupling[size_t(line)] != Coupled))
                return false;
    }
    return true;
}

// All that it touches: the strongest echoes of a crack are those of its tips.
CellBox CellsOf(const Mark& mark, const CScanVolume& volume) {
    CellBox box{};
    for (size_t edge = 0; edge < EdgeCount; ++edge)
        box.*CellEdges[edge] = EnclosingCellEdge(edge, mark.*MarkEdges[edge], volume);
    return Straighten(box);
}

}  // namespace

MarkAmplitudes MeasureMarks(const CScanRecord& scan) {
    MarkAmplitudes amplitudes;
    const StripList strips(scan);
    std::optional<LevelRule> levels;  // an overlap has those of the first strip
    for (const auto& strip : scan.strips)
        if (!levels && strip->GetKind() == StripKind::Setup)
            levels = LevelsOf(static_cast<const CTechniqueCScanMap&>(*strip));
    for (const ListedStrip& strip : strips) {
        const auto namesIt = [&](const Mark& mark) { return std::ranges::count(mark.strips, strip.code) > 0; };
        if (!strip.HasLevels() || !std::ranges::any_of(scan.marks.GetMarks(), namesIt)) continue;
        const CScanVolume volume = strip.Levels().GetCellVolume();
        const bool isSetup = strip.Kind() == StripKind::Setup;
        const LevelRule rule = isSetup ? LevelsOf(static_cast<const CTechniqueCScanMap&>(*strip.strip)) : *levels;
        for (const Mark& mark : scan.marks.GetMarks()) {
            if (!namesIt(mark)) continue;
            DEFECT_RECORD echoes{.box = CellsOf(mark, volume)};
            MeasureDefect(echoes, volume, rule);
            auto& [strongest, isTested] = amplitudes[mark.number];
            if (echoes.cellCount > 0) strongest = std::max(strongest.value_or(echoes.peak), echoes.peak);
            isTested = isTested && IsTested(echoes.box, *strip.strip, scan);
        }
    }
    return amplitudes;
}
