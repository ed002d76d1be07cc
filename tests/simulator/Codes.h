// The numbers of commands and frames on the wire. Written down apart from the program's own, so that a wrong one shows.
#pragma once

#include <cstdint>

namespace sim {

enum Command : uint32_t {
    BeamCount = 0x1000,
    BeamSampleCounts = 0x1001,
    BeamRecords = 0x1003,
    Prf = 0x1004,
    FiringLevel = 0x1005,
    ConnectedSwitch = 0x1006,
    BeamFormat = 0x1008,
    InstrumentMode = 0x1009,
    Acquisition = 0x1010,
    Filter = 0x1012,
    LowestFrequency = 0x1013,
    HighestFrequency = 0x1014,
    Display = 0x1015,
    Reject = 0x1016,
    FreezeMode = 0x1019,
    AskEncoderNames = 0x1020,
    ResetEncoder = 0x1021,
    AddEncoder = 0x1022,
    SetEncoderRatio = 0x1023,
    RemoveEncoder = 0x1024,
    RenameEncoder = 0x1025,
    SelectEncoder = 0x1026,
    StoreEncoderRatio = 0x1027,
    NextFrame = 0x1030,
    CouplingLost = 0x1034,
    SetupDisplay = 0x1035,
    SetupFormat = 0x1036,
    AskEncoderList = 0x1038,
    DataRate = 0x104F,
    ConvBase = 0x3000  // of the conventional commands, which count from here
};

enum ConvCommand {
    ConvFullSetup = 1,
    ConvWindow = 2,
    ConvActiveChannel = 3,
    ConvMenuOpened = 4,
    ConvStart = 5,
    ConvFilterBand = 7,
    ConvFormat = 8,
    ConvMask = 10,
    ConvNextFrame = 13,
    ConvCurveTable = 14,
    ConvLinkSwitch = 38
};

enum AcquisitionMode { Stopped = 0, PulserReceiverMode = 1, BScanMode = 2, CScanMode = 3 };

// After the three rectified ones.
enum DisplayMode { RfDisplay = 3, FftDisplay = 4 };

enum Frame : uint32_t {
    Samples = 0x1000,
    EncoderSamples = 0x1002,
    EncoderNames = 0x1005,
    Acknowledge = 0x2002,
    EncoderList = 0x2003,
    HighVoltage = 0x2011,
    HighVoltagePair = 0x2012,
    DroppedFrames = 0x2013,
    ConvData = 0x4000,
    ConvLayout = 0x4001,
    ConvChannelCount = 0x4002
};

}  // namespace sim
