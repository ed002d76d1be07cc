// Changes the box of one defect by its six values, while the map behind shows it dotted. It lives on the table
// window's stack for one run, and changes no defect itself.
#pragma once

#include "defects/BoxEditor.h"
#include "defects/DefectMap.h"
#include "ui/CaptionDialog.h"

class CDLG_DefectsMove : public CDialogNC {
 public:
    CDLG_DefectsMove(const CellBox& box, const DefectScan& scan, CDefectMap& map);
    ~CDLG_DefectsMove() override { DestroyWindow(); }

    const CellBox& GetBox() const { return m_box; }  // after OK

 protected:
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnCommand(int id, int code, CWnd* control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    void MoveEdge(size_t edge);

    CellBox m_box;
    const DefectScan& m_scan;
    CDefectMap& m_map;
    CBoxEditor m_editor;
    CSmallButton m_cancel, m_apply;
};
