#include "setup/PlainFocalLaw.h"

#include "setup/ScanSetup.h"

float CPlainFocalLaw::GetThickness() const {
    return GetOwner()->IsInch() ? 0.5f : 10;
}
float CPlainFocalLaw::GetUSVelocity() const {
    return GetOwner()->IsInch() ? 128.1f : 3255;
}

void CPlainFocalLaw::Recalculate() {
    if (IsRecalcSuspended()) return;
    m_materialPath = GetOwner()->ToMillimetres(GetThickness());
    for (SideResults& side : m_sides) {
        std::fill_n(side.delays.begin(), Elements, 0.f);
        side.centre = {{0, 0, 0}, {0, 0, 0}, {0, -m_materialPath, 0}};
        side.edge1 = side.edge2 = side.centre;
    }
    GetOwner()->GetPulrec()->UpdateSampling();
    GetOwner()->GetPulrec()->UpdateTiming();
    GetOwner()->GetMeasure()->UpdateGates(CBaseMeasure::BothGates);
}
