// Definitions of the weld geometries' values as tables: one row for each value, with its millimetre and its inch form.
#pragma once

#include <span>

#include "setup/ParamDefinition.h"

struct GeometryRange {
    float minimum, maximum, defaultValue;
    int decimals;
    std::span<const float> steps;
    int defaultStep;
};

struct GeometryItem {
    int index;
    int id;
    const char* name;
    int label;             // language text, or -1
    const char* ownLabel;  // then this one
    GeometryRange metric;
    GeometryRange inch;
    bool isAngle = false;
};

PARAM_DEFINITION MakeGeometryDefinition(const GeometryItem& item, bool metric);
// The switch between the weld with and without its bevel; common to all set-ups of an acquisition.
PARAM_DEFINITION MakeBevelSwitch(int index);
