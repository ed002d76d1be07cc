#include "beam/GeometryItem.h"

#include "base/LDBReader.h"

GeometryItem ProbePosItem(int index) {
    return {index, 1086, "ProbePos", 288, "", {0, 200, 40, 1, kPosSteps, 4}, {0, 8, 2, 2, kPosStepsInch, 4}};
}

GeometryItem ExtendedROIItem(int index) {
    static constexpr float steps[] = {0.1f, 0.5f, 1, 2, 5, 10, 20};
    return {index, 1162, "ExtendedROI", 776, "", {0, 100, 0, 1, steps, 3}, {0, 4, 0, 2, kOffsetStepsInch, 3}};
}

PARAM_DEFINITION MakeGeometryDefinition(const GeometryItem& item, bool metric) {
    constexpr int kMillimetres = 16, kInches = 21, kDegrees = 92;
    const GeometryRange& range = metric ? item.metric : item.inch;
    return {.index = static_cast<int16_t>(item.index),
            .id = static_cast<int16_t>(item.id),
            .name = item.name,
            .label = item.label,
            .ownLabel = QString::fromUtf8(item.ownLabel),
            .unit = item.isAngle ? kDegrees
                    : metric     ? kMillimetres
                                 : kInches,
            .minimum = range.minimum,
            .maximum = range.maximum,
            .defaultValue = range.defaultValue,
            .decimals = range.decimals,
            .steps = {range.steps.begin(), range.steps.end()},
            .defaultStep = static_cast<int16_t>(range.defaultStep)};
}

PARAM_DEFINITION MakeBevelSwitch(int index) {
    return {.index = static_cast<int16_t>(index),
            .id = 1098,
            .name = "BevelOn",
            .kind = ParamChoice,
            .label = 0,
            .choices = {LangText(Text::Off), LangText(Text::On)},
            .wrap = true};
}
