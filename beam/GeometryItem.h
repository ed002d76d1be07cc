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

// Step tables that several values share: millimetres, inches, degrees.
inline constexpr float kPosSteps[] = {0.5f, 1, 2, 5, 10, 50};
inline constexpr float kPosStepsInch[] = {0.02f, 0.05f, 0.1f, 0.2f, 0.5f, 1};
inline constexpr float kWidthSteps[] = {0.1f, 0.5f, 1, 2, 5, 10, 50};
inline constexpr float kOffsetSteps[] = {0.1f, 0.5f, 1, 2, 5, 10};
inline constexpr float kOffsetStepsInch[] = {0.01f, 0.02f, 0.05f, 0.1f, 0.2f, 0.5f};
inline constexpr float kBevelSteps[] = {0.1f, 0.2f, 0.5f, 1, 5, 10};
inline constexpr float kBevelStepsInch[] = {0.001f, 0.005f, 0.01f, 0.05f, 0.1f, 0.5f, 1};
inline constexpr float kAngleSteps[] = {0.1f, 0.2f, 0.5f, 1, 2, 5};

// Values that both kinds of weld have.
GeometryItem ProbePosItem(int index);
GeometryItem ExtendedROIItem(int index);

PARAM_DEFINITION MakeGeometryDefinition(const GeometryItem& item, bool metric);
// The switch between the weld with and without its bevel; common to all set-ups of an acquisition.
PARAM_DEFINITION MakeBevelSwitch(int index);
