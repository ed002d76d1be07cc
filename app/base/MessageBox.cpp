#include "app/base/MessageBox.h"

#include "app/base/AppState.h"
#include "app/base/KeyHook.h"
#include "app/base/LDBReader.h"

namespace {

std::vector<std::pair<BoxButton, QString>> ButtonsOf(BoxButtons buttons) {
    const std::pair<BoxButton, QString> ok(BoxOk, LangText(5)), cancel(BoxCancel, LangText(6));
    const std::pair<BoxButton, QString> yes(BoxYes, LangText(790)), no(BoxNo, LangText(791));
    switch (buttons) {
        case BoxButtons::OkCancel:
            return {ok, cancel};
        case BoxButtons::YesNo:
            return {yes, no};
        case BoxButtons::YesNoCancel:
            return {yes, no, cancel};
        default:
            return {ok};
    }
}

}  // namespace

int ShowMessage(CWnd* owner, const QString& text, const QString& caption, BoxIcon icon, BoxButtons buttons) {
    const KeyHookPause pause;
    return RunMessageBox(owner ? owner : AppState::Get().keyTarget.Get(), text, caption, icon, ButtonsOf(buttons));
}

bool AskYesNo(CWnd* owner, const QString& text) {
    return ShowMessage(owner, text, ProductTitle(), BoxIcon::Question, BoxButtons::YesNo) == BoxYes;
}
