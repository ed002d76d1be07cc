// The menu of the result review: its commands, and its entries for the scans and channels of one result. The review
// owns it and gets the commands.
#pragma once

#include "ui/MyMenuBar.h"

class CBaseCScan;
struct CScanRecord;

class CScanPPMenu : public CMyMenuBar {
 public:
    // Of a group the first is named: that of scan or slot k is k higher.
    enum Command {
        Open = 57601,
        Save = 57603,
        SaveStrip = 32976,
        Print = 57607,
        Back = 32814,
        DefectList = 32815,
        ScanInstrument = 32828,
        TofdInstrument = 32926,
        PulseEchoInstrument = 32930,
        ProbeData = 32818,  // West, East
        GainCorrection = 32822,
        DacOn = 32907,
        DacOff = 32908,
        OverlapLinear = 32965,
        OverlapDecibel = 32966,
        ScanRoi = 32968,
        PulseEchoRoi = 32974,
        Smooth = 32977,
        Full = 32982,
        Quick = 32988,
        TofdAnalysis = 32902,
        PulseEchoReview = 32932
    };
    static constexpr int MaxScans = 6;

    void Make(const CScanRecord& scan);

    void FollowSelection(const CScanRecord& scan, const CBaseCScan& strip);
    void ShowDac(bool on, bool overlapsHaveChoice);

    bool IsOffered(int command) const;  // the entry and all above it are enabled
};
