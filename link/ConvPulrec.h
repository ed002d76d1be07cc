// One conventional channel of the instrument: pulse-echo or TOFD. The acquisition hub owns the channels in its slots.
#pragma once

class CConvPulrec {
 public:
    CConvPulrec() = default;
    virtual ~CConvPulrec() = default;
    CConvPulrec(const CConvPulrec&) = delete;
    CConvPulrec& operator=(const CConvPulrec&) = delete;

    // The number of the instrument's channel, 0..7.
    int GetChannelIndex() const { return m_channelIndex; }
    void SetChannelNumber(int number) { m_channelIndex = number; }

    // 0 FULL, 1 PosHalf, 2 NegHalf, 3 RF, 4 FFT
    float GetDisplayMode() const { return m_displayMode; }
    void SetDisplayMode(float mode) { m_displayMode = mode; }

 private:
    int m_channelIndex = 0;
    float m_displayMode = 0;
};
