#include "bscan/BScan.h"
#include "bscan/BeamReadouts.h"
#include "setup/ScanSetup.h"

void CCTLT_BScan::PrintReadouts(CPrinter& printer, float fontSize) {
    const bool gateOn = m_setup && m_setup->GetMeasure()->GetIntValue(CBaseMeasure::aSwitch) != 0;
    PrintBeamReadouts(printer, GetSelectedLineReadouts(), gateOn, fontSize);
}
