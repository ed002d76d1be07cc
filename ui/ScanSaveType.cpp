#include "ui/ScanSaveType.h"

#include "base/LDBReader.h"
#include "base/Messages.h"
#include "ui/DialogKeys.h"

namespace {

enum ControlId { IdCScan = 1083, IdBScan = 1082, IdCancel = 1076 };

constexpr DialogItem Items[] = {
    {IdCScan, ControlKind::Button, "", 0, QRect(5, 5, 190, 70)},
    {IdBScan, ControlKind::Button, "", 0, QRect(5, 80, 190, 70)},
    {IdCancel, ControlKind::Button, "", 0, QRect(5, 155, 190, 70)},
};
const DialogTemplate Template = {281, "", QSize(202, 232), Items};

}  // namespace

CDLG_ScanSaveType::CDLG_ScanSaveType(CWnd* parent) : CDialogNC(Template, parent) {}

void CDLG_ScanSaveType::DoDataExchange() {
    Bind(IdCScan, m_cScan);
    Bind(IdBScan, m_bScan);
    Bind(IdCancel, m_cancel);
}

bool CDLG_ScanSaveType::OnInitDialog() {
    CDialogNC::OnInitDialog();
    CenterWithSize(210, 260);
    SetCaption(LangText(Text::SaveAs));
    m_cScan.SetText(LangText(Text::CScan));
    m_bScan.SetText(LangText(Text::BScan));
    m_cancel.SetText(LangText(Text::Cancel));
    m_cancel.SetIcon(191, 14, 14);
    for (CSmallButton* button : {&m_cScan, &m_bScan, &m_cancel}) button->SetFontSize(12);
    m_choice = None;
    return false;
}

void CDLG_ScanSaveType::Choose(Choice choice) {
    m_choice = choice;
    OnOK();
}

void CDLG_ScanSaveType::OnCommand(int id, int code, CWnd* control) {
    if (code != CmdClicked) return;
    if (id == IdCScan) return Choose(CScan);
    if (id == IdBScan) return Choose(BScan);
    if (id == IdCancel) return OnCancel();
    CDialogNC::OnCommand(id, code, control);
}

LResult CDLG_ScanSaveType::OnMessage(int message, WParam wParam, LParam lParam) {
    if (message != WMU_KEY) return CDialogNC::OnMessage(message, wParam, lParam);
    if (wParam == 1) Choose(CScan);
    if (wParam == 2) Choose(BScan);
    if (wParam == 3 || wParam == KeyCodeEscape) OnCancel();
    return 0;
}
