// The picture of the pulser-receiver dialog: the wedge from the side, the part below it and the rays of the apertures;
// for a TOFD pair both wedges and the weld between them. No widgets.
#pragma once

class ScanSetup;
class Surface;

// Fills the whole surface. Without a beam it says so. `kind` is a PA_SETUP_KIND.
void DrawProbePicture(Surface& to, ScanSetup& setup, int kind);
