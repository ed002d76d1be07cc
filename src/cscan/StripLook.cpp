#include "cscan/StripLook.h"

#include "cscan/ScanStrip.h"

const Palette& StripLook::GetColors(const CBaseCScan& strip, bool dacMode) const {
    if (const Palette* own = strip.GetOwnPalette()) return *own;
    const bool isDac = strip.GetKind() == StripKind::Setup ? static_cast<const CTechniqueCScanMap&>(strip).GetDacMode()
                                                           : dacMode && overlapsLikeDac;
    return isDac ? dacColors : linearColors;
}
