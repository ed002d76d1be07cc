// The instrument report as one picture: its sections in pairs, each a table of two columns under a black title. The
// report's dialog shows it.
#pragma once

#include "panels/InstrumentReport.h"
#include "platform/Surface.h"

ScreenSurface DrawInstrumentReport(const InstrumentReport& report);  // 600 pixels wide, as high as it needs
