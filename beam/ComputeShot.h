// Computes one beam of a sector, for the screens' loops over all shots of a set-up.
#pragma once

class CBaseFocalLaw2D;

// The law at that refracted angle (degrees), whether the current ray takes part, and its path. `first`: the part's
// contour is built anew. False: the beam can't be computed, or doesn't enter behind the wedge's front.
bool ComputeShot(CBaseFocalLaw2D& law, float angle, bool first);
