// What the strip collection asks of its screen, which implements it and outlives the collection.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "setup/WeldSide.h"

class CBaseCScan;
class CWnd;
class FileWriter;
class ScanSetup;

class StripViews {
 public:
    virtual ~StripViews() = default;

    virtual CWnd* GetView(const CBaseCScan& strip) = 0;                              // goes out with WMU_STRIP_SELECTED
    virtual void ShowBeams(ScanSetup& setup, std::span<const int16_t> samples) = 0;  // empty: not scanned there
    virtual void ClearBeams(ScanSetup& setup) = 0;                                   // no place is chosen
    virtual void ShowCoupling(WeldSide side, std::optional<bool> coupled) = 0;       // there; none: nobody knows
    virtual void ComposeOverlaps() = 0;
    virtual void WriteViewState(ScanSetup& setup, FileWriter& file) = 0;  // the end of technique files
};
