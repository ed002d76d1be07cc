#include "app/PlainScreen.h"

#include "app/Screens.h"
#include "base/LDBReader.h"
#include "base/Messages.h"
#include "ui/TouchStyle.h"

namespace {

enum ControlId { IdName = 1000, IdBack = 1001, IdNext = 1002 };

const DialogItem Items[] = {
    {IdName, ControlKind::TextCentered},
    {IdBack, ControlKind::Button},
    {IdNext, ControlKind::Button},
};
const DialogTemplate Template = {0, "", {800, 600}, Items};

QString NameOf(int screen) {
    switch (screen) {
        case ScreenLiveBScan:
            return LangText(Text::BScan);
        case ScreenLiveCScan:
            return LangText(Text::CScan);
        default:
            return LangText(Text::Postprocessing);
    }
}

}  // namespace

CPlainScreen::CPlainScreen(CWnd* parent, int number, bool hasBack, bool hasNext)
    : CChildDialog(Template, parent), m_number(number), m_hasBack(hasBack), m_hasNext(hasNext) {}

void CPlainScreen::DoDataExchange() {
    Bind(IdBack, m_back);
    Bind(IdNext, m_next);
}

bool CPlainScreen::OnInitDialog() {
    CChildDialog::OnInitDialog();
    m_back.SetFontSize(12);
    m_next.SetFontSize(12);
    GetChild(IdName)->setFont(TouchStyle::Font(14));
    m_back.EnableWindow(m_hasBack);
    m_next.EnableWindow(m_hasNext);
    LayOut();
    return true;
}

void CPlainScreen::LoadTexts() {
    SetItemText(IdName, NameOf(m_number));
    SetItemText(IdBack, LangText(Text::Back));
    SetItemText(IdNext, LangText(Text::Next));
    SetScreenTitle(NameOf(m_number));
}

void CPlainScreen::LayOut() {
    const QSize client = ClientRect().size();
    MoveItem(IdName, {0, client.height() / 3, client.width(), 30});
    MoveItem(IdBack, {10, client.height() - 60, 160, 50});
    MoveItem(IdNext, {client.width() - 170, client.height() - 60, 160, 50});
}

void CPlainScreen::OnCommand(int id, int code, CWnd* control) {
    if (code == CmdClicked && id == IdBack) {
        SwitchScreen(ChoiceBack);
    } else if (code == CmdClicked && id == IdNext) {
        SwitchScreen(ChoiceNext);
    } else {
        CChildDialog::OnCommand(id, code, control);
    }
}

LResult CPlainScreen::OnMessage(int message, WParam wParam, LParam lParam) {
    if (message == WMU_KEY && wParam == KeyCodeEscape && m_hasBack) {
        SwitchScreen(ChoiceBack);
        return 0;
    }
    if (message == WMU_KEY && wParam == KeyCodeEnter && m_hasNext) {
        SwitchScreen(ChoiceNext);
        return 0;
    }
    return CChildDialog::OnMessage(message, wParam, lParam);
}
