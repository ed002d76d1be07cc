// Shows the gain corrections of a set-up as a curve, opens their list and prints them. ShowGainCorrection runs it.
#pragma once

#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"

class ScanSetup;

class CDLG_GainCorrDisp : public CDialogNC {
 public:
    enum ControlId { IdClose = 1013, IdPrint = 1035, IdTable = 1036 };

    CDLG_GainCorrDisp(const ScanSetup& setup, const QString& source, const QString& date);
    ~CDLG_GainCorrDisp() override { DestroyWindow(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id, int code, CWnd* control) override;

 private:
    void ShowTable();
    void Print();

    const ScanSetup& m_setup;
    const QString m_source, m_date;
    QImage m_curve;
    CSmallButton m_close, m_table, m_print;
};
