// Pictures of a set-up for screen and paper, drawn without a window.
#pragma once

#include <QImage>

class ScanSetup;

// The section through the weld, true to scale. Without a weld only the frame.
QImage DrawWeldPicture(const ScanSetup& setup, QSize size);
// The gain correction from -12 to +12 dB, over the angles or, for a table by shots, over the elements.
QImage DrawGainCurve(const ScanSetup& setup, QSize size);
// The wedge from the side with its elements; on the West side it points left.
QImage DrawWedgePicture(const ScanSetup& setup, QSize size);
