// Where the things of a 3D view lie. x runs along the scan from the first position shown, y across the weld from the
// volume's first cell, z upwards; lengths in the set-up's unit. Voxels, outline and labels all go through `Place`, the
// only one to bend pipes.
#pragma once

#include <QVector3D>

#include "view3d/View3D.h"

struct SceneFrame {
    double radius = 0;  // of a pipe's outer surface, on which y is measured; 0: flat
    double wall = 0;    // z = 0 is the pipe's inner surface
    double offset = 0;  // added to y, it brings the pipe's weld to the top

    bool IsFlat() const { return radius == 0; }
    QVector3D Place(double x, double y, double z) const;
    // The y that a true width at that depth takes up: on a pipe, what lies deeper appears wider.
    double Widen(double width, double depth) const;
};

SceneFrame MakeSceneFrame(const View3DTask& task);

// The same with positions that can be shown: in order, inside the volume, at least one if it has any, and not too many.
View3DTask MendRange(View3DTask task);
// Of the shown part of the volume, before it is bent. What a damaged volume doesn't tell is 0.
QVector3D GetShownSize(const View3DTask& task);
