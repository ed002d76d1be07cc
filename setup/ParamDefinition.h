// Everything that makes one adjustable value: filled by the builder of a parameter set and handed to
// CPulrecParam::Define. Written with designated initialisers; what is left out has its usual value.
#pragma once

#include <QString>
#include <cstdint>
#include <vector>

enum ParamKind : int { ParamUndefined = -1, ParamNumeric = 0, ParamChoice = 1 };

struct PARAM_DEFINITION {
    int16_t index = -1;  // position in the collection
    int16_t id = -1;     // sent with every message about the value
    QString name{};      // value name in the settings; empty: not stored there
    int kind = ParamNumeric;
    int label = -1;  // language text; -1: ownLabel, 0: no label
    QString ownLabel{};
    int unit = 0;  // language text; 0 or less: no unit
    float minimum = 0;
    float maximum = 0;
    float defaultValue = 0;
    int decimals = 0;
    std::vector<float> steps{};
    int16_t defaultStep = 0;  // index into the steps
    std::vector<QString> choices{};
    bool wrap = false;  // stepping past one end goes on from the other
    bool enabled = true;
    bool deviceCommand = false;  // a change goes to the instrument at once

    // Two ranges: below the threshold the value has its own decimals, from the threshold on only steps behind the
    // floor.
    bool twoRange = false;
    float rangeThreshold = 0;
    int lowerDecimals = 0;
    int16_t stepFloor = 0;
};
