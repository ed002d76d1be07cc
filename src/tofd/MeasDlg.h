// The pop-up of one TOFD measurement: its values, and buttons to print or delete it. The view runs it; it ends with the
// id of the button.
#pragma once

#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"

class CMeasDlg : public CDialogNC {
 public:
    enum ControlId { IdPrint = 1012, IdDelete = 1013, IdFirstLine = 1109 };

    // It opens in the middle of `view`, a place on the screen.
    CMeasDlg(int index, QStringList lines, const QRect& view);
    ~CMeasDlg() override { DestroyWindow(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;

 private:
    int m_index;
    QStringList m_lines;
    QRect m_view;
    CSmallButton m_ok, m_print, m_delete;
};

QString NameMeasure(int index);  // "Measurement 1"
