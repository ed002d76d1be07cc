// Lists the gain corrections of a set-up. The dialog of their curve runs it.
#pragma once

#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"
#include "ui/TouchList.h"

class ScanSetup;

class CDLG_GainCorrTable : public CDialogNC {
 public:
    enum ControlId { IdClose = 1021, IdList = 1354 };

    explicit CDLG_GainCorrTable(const ScanSetup& setup);
    ~CDLG_GainCorrTable() override { DestroyWindow(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;

 private:
    void FillList();
    void MoveSelection(int rows);

    const ScanSetup& m_setup;
    CTouchList m_list;
    CSmallButton m_close;
};
