// Shows probe and wedge of a set-up, and exports them for other programs; ShowProbeData runs it. Nothing can be changed
// here.
#pragma once

#include "platform/Static.h"
#include "ui/CaptionDialog.h"
#include "ui/ParamControl.h"

class CProbeInc;

// A probe database file: the number 1, the length of the probe's block, the block. The caller commits it.
void WriteProbeDatabase(FileWriter& file, const CProbeInc& probe);

class CDLG_ProbeShow2D : public CDialogNC {
 public:
    enum ControlId { IdProbePicture = 312, IdClose = 1009, IdExport = 1148 };

    explicit CDLG_ProbeShow2D(ScanSetup& setup);
    ~CDLG_ProbeShow2D() override { DestroyWindow(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id, int code, CWnd* control) override;

 private:
    void ShowValues();
    void Export();

    ScanSetup& m_setup;
    QImage m_wedge;
    QString m_exportFolder;
    std::array<CParamControl, 12> m_values;
    CStatic m_probePicture;
    CSmallButton m_close, m_export;
};
