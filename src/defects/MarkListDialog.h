// Lists the marks of a scan's strips; the selected one is changed in place, or deleted. It lives on its caller's stack
// for one run and tells the strip collection of each change by WMU_DEFECT_LIST_CHANGED.
#pragma once

#include "defects/MarkEditor.h"
#include "ui/CaptionDialog.h"

class CDLG_DefectsList : public CDialogNC {
 public:
    enum ControlId { IdDeleteAll = 1075, IdDelete = 1126, IdList = 1155 };

    // `chosen`: the number of the mark that is selected at first, if there is such a one.
    CDLG_DefectsList(WindowHandle collection, MarkList& marks, int chosen, const CScanGrid& grid,
                     const ScanSetup& setup, StripNames names, const CentreLine& centre);
    ~CDLG_DefectsList() override { DestroyWindow(); }

 protected:
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    void CreateList();
    void CreateButtons();
    void CreateEditor();
    void FillList();
    void ShowRow(int row, const Mark& mark);
    void ShowMark(Mark* mark);
    void ShowMissingValues();
    void Delete(bool all);

    WindowHandle m_collection;
    MarkList& m_marks;
    int m_chosen;
    CScanGrid m_grid;
    const ScanSetup& m_setup;
    StripNames m_names;
    CentreLine m_centre;
    Mark* m_current = nullptr;

    CSortedList m_list;
    CSmallButton m_delete, m_deleteAll, m_close;
    CMarkEditor m_editor;
};
