// The ids of all values that operators set. Rows define a value with its id (`ParamRow`), a scan set-up finds it
// by that (`ScanSetup::FindParam`) and announces its changes with it. A new value takes a number from 1163 on: the odd
// ones between those of the West plate belong to the East plate.
#pragma once

#include <cstdint>

namespace ParamId {
// clang-format off
enum : int16_t {
    None = -1,
    // Pulser-receiver
    DacCurve = 1012, DacMode = 1013, DacPoints = 1014, DbPerMm = 1015, DisplayDelay = 1018, Display = 1019, Filter = 1031,
    FrequencyMax = 1032, FrequencyMin = 1033, FiringLevel = 1034, Gain = 1037, Prf = 1047, PulseWidth = 1061,
    Range = 1062, Reject = 1074, SurfaceAlign = 1077, LowFft = 1132, HighFft = 1133, Curve1 = 1137, Curve2 = 1138,
    Curve3 = 1139,
    Freeze = 1036,  // no value: the state of the A-scan, which is announced like one
    // Measure
    ASwitch = 1000, AlarmLogicA = 1001, AlarmLogicB = 1002, AlarmSwitchA = 1003, AlarmSwitchB = 1004, AStart = 1005,
    AThreshold = 1006, AWidth = 1007, BStart = 1008, BSwitch = 1009, BThreshold = 1010, BWidth = 1011, MeasMode = 1041,
    MeasValue = 1042, SetupGate = 1076, Base = 1121,
    // Focal law
    EmitAperture = 1020, EmitFocalDepth = 1023, EmitIncidence = 1024, EmitSkip = 1027, EmitStart = 1028, Diameter = 1046,
    ProbeDelay = 1049, PulserMode = 1060, RcvAperture = 1063, RcvFocalDepth = 1066, RcvIncidence = 1067, RcvSkip = 1070,
    RcvStart = 1071, SecondVelocity = 1075, Thickness = 1078, UseThickness = 1080, Velocity = 1081,
    // Probe
    WedgeH1 = 1038, WedgeH2 = 1039, ElementCount = 1043, ProbeAngle = 1048, ProbeOffset = 1051, Pitch = 1054,
    ProtectorDelay = 1059, ProbeU = 1079, WedgeW1 = 1083, WedgeW2 = 1084, WedgeVelocity = 1085,
    // Sector
    MinAngle = 1099, MaxAngle = 1100, AngleStep = 1101,
    // Weld
    ProbePos = 1086, BevelOn = 1098, ExtendedROI = 1162,
    // Weld of a plate or pipe
    WeldWidth = 1087, BottomWeldWidth = 1088, CapOffset = 1089, RootOffset = 1090, BevelP = 1091, BevelT = 1092,
    BevelN = 1093, BevelC = 1094, BevelAlpha = 1095, BevelBeta = 1096, BevelGamma = 1097,
    // Weld of a joint. The pulser-receiver has some of these numbers, too: the weld itself must be asked.
    ProbePlate = 1106, SidesSpace = 1132, HighLow = 1133,
    WestThickness = 1134, WestCapWidth = 1136, WestRootWidth = 1138, WestCapOffset = 1140, WestRootOffset = 1142,
    WestBevelN = 1144, WestBevelT = 1146, WestBevelC = 1148, WestBevelG = 1150, WestBevelAlpha = 1152,
    WestBevelBeta = 1154, WestBevelGamma = 1156, WestBevelTheta = 1158, WestHazOffset = 1160,
    // Length of a recording; these belong to no set-up
    ScanType = 1116, ScanTime = 1117, ScanLength = 1118, TimeWait = 1119,
};
// clang-format on

// The East plate's value beside one of the West plate.
constexpr int EastOf(int westId) {
    return westId + 1;
}
}  // namespace ParamId
