// The dialog of the 3D view: the viewer, its buttons and switches, printing and saving. `ShowVolume` runs it.
#pragma once

#include <array>

#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"
#include "view3d/Viewer.h"

class CPrinter;

class CDLG_3DView : public CDialogNC {
 public:
    enum ControlId {
        IdReset = 1000,
        IdClose = 1021,
        IdSave = 1023,
        IdPrint = 1035,
        IdViewer = 1065,
        IdAmplitude = 1183,
        IdDistance = 1184,
        IdLabels = 1241,
        IdZoomFrame = 1242,
        IdZoomIn = 1243,
        IdZoomOut = 1244,
        IdRotateFrame = 1245,
        IdRotateLeft = 1246,
        IdRotateDown = 1247,
        IdRotateRight = 1248,
        IdRotateUp = 1249,
        IdPanLeft = 1250,
        IdPanDown = 1251,
        IdPanFrame = 1252,
        IdPanRight = 1253,
        IdPanUp = 1254,
        IdGrid = 1256,
        IdMappingFrame = 1257
    };

    CDLG_3DView(CWnd* parent, const View3DTask& task);
    ~CDLG_3DView() override { DestroyWindow(); }

    // What Print and Save do after their questions. Saving tells its own failure.
    void WriteReport(CPrinter& printer);
    bool SavePicture(const QString& path);

    void OnOK() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnMouseWheel(int steps, QPoint point) override;
    void OnKey(int key) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    void LayoutControls();
    void LoadViewOptions();
    void SaveViewOptions() const;
    void Step(ViewStep step);
    void UpdateButtons();
    void Print();
    void PrintScale(CPrinter& printer) const;
    void Save();

    const View3DTask m_task;
    CCTL_3DViewer m_viewer;
    std::array<CSmallButton, 14> m_buttons;  // in the order of their table
    CButton m_amplitude, m_distance, m_grid, m_labels;
    QString m_imageFolder;
};
