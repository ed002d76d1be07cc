// Where the controls of the pulser-receiver dialog lie, on both screen sizes. For the dialog and its parts.
#pragma once

#include "platform/Dialog.h"

namespace PulrecLayout {

enum ControlId {
    ApplyId = 73,
    FirstPageControlId = 1016,  // and the four after it
    CloseId = 1021,
    AScanId = 1022,
    SaveId = 1023,
    MenuId = 1024,
    FreezeId = 1025,
    AlarmLabelId = 1027,
    FirstLampId = 1028,  // and the one after it
    ReadoutNameId = 1030,
    ReadoutId = 1031,
    NextPageId = 1032,
    ProbeId = 1033,
    OpenId = 1034,
    PrintId = 1035,
    AttenuationId = 1048,
    SurfaceAlignId = 1049,
    FlipId = 1205,
    FirstCurveButtonId = 1355,  // and the two after it
    FirstCurveBarId = 5000,     // likewise
};
inline constexpr int FixedControlIds[] = {1036, 1026, 1053, 1054};

const DialogTemplate& GetTemplate();  // for the present screen size
void FitToPair(CDialog& dialog);      // a pair has fewer controls
QRect GetPictureRect(bool pair);

// Bottom right corners of the pop-ups, on the screen.
QPoint GetSurfaceAlignCorner(const CDialog& dialog);
QPoint GetAttenuationCorner(const CDialog& dialog);

}  // namespace PulrecLayout
