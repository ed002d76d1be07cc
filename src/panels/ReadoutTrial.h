// The readouts of one stored A-scan, with the trace and gate A to try out. A review runs it modally, after it has
// linked readout and A-scan to its B-scan view, and gets WMU_MEAS_REFRESH after every change. Gate A and the set-up's
// A-scan window are as before when the dialog has closed.
#pragma once

#include "ascan/AScanPainter.h"
#include "panels/ReadoutDialog.h"
#include "ui/ParamControl.h"
#include "ui/ParamKeys.h"

class CDLG_MutableMeasDisplay : public CReadoutDialog {
 public:
    CDLG_MutableMeasDisplay(CWnd& owner, ScanSetup& setup, std::span<const int16_t> samples);
    ~CDLG_MutableMeasDisplay() override;

    CAScanPainter& GetPainter() { return m_painter; }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnKey(int key) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    class GateLoan;

    void BindGateValues();
    void ShowTrace();
    void ApplyValue(int item);

    std::vector<int16_t> m_samples;
    std::array<CPulrecParam, 3> m_values;  // start, width and threshold
    std::array<CParamControl, 3> m_controls;
    CAScanPainter m_painter;
    ParamKeys m_keys;
    std::unique_ptr<GateLoan> m_loan;  // while the dialog is open
};
