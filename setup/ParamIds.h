// The ids under which a scan set-up finds its values (`ScanSetup::FindParam`) and announces their changes: those that
// dialogs, reports and readers ask for.
#pragma once

#include <cstdint>

namespace ParamId {
// clang-format off
enum : int16_t {
    None = -1,
    // Pulser-receiver
    DacMode = 1013, DacPoints = 1014, DbPerMm = 1015, DisplayDelay = 1018, Display = 1019, Filter = 1031,
    FrequencyMax = 1032, FrequencyMin = 1033, FiringLevel = 1034, Gain = 1037, Prf = 1047, PulseWidth = 1061,
    Range = 1062, Reject = 1074,
    // Measure
    ASwitch = 1000, AlarmLogicA = 1001, AlarmLogicB = 1002, AlarmSwitchA = 1003, AlarmSwitchB = 1004, AStart = 1005,
    AThreshold = 1006, AWidth = 1007, BStart = 1008, BSwitch = 1009, BThreshold = 1010, BWidth = 1011, MeasMode = 1041,
    MeasValue = 1042, SetupGate = 1076, Base = 1121,
    // Focal law
    EmitAperture = 1020, EmitFocalDepth = 1023, EmitIncidence = 1024, EmitSkip = 1027, EmitStart = 1028, Diameter = 1046,
    ProbeDelay = 1049, PulserMode = 1060, RcvAperture = 1063, RcvFocalDepth = 1066, RcvIncidence = 1067, RcvSkip = 1070,
    RcvStart = 1071, SecondVelocity = 1075, Thickness = 1078, UseThickness = 1080, Velocity = 1081,
    // Probe
    Pitch = 1054, WedgeVelocity = 1085,
};
// clang-format on
}  // namespace ParamId
