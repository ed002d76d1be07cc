// The weld as an end view shows it over the cross-section of a scan volume: the surface at the right, the index
// upwards.
#pragma once

#include <QPolygon>
#include <QSize>
#include <vector>

class ScanSetup;
struct CScanVolume;

// Open lines, in pixels of a picture of that size; none without a weld. `withMargin`: the volume of a symmetric weld
// reaches the geometry's margin on both sides of it.
std::vector<QPolygon> TraceWeldOutline(const ScanSetup& setup, const CScanVolume& volume, QSize size, bool withMargin);
