#include "link/AppendShots.h"

#include "link/AcquisitionHub.h"

CAppendShots::~CAppendShots() {
    if (m_hub) m_hub->UnlinkBeam(this);
}
