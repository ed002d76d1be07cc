#include "base/MessageBox.h"

#include "base/AppState.h"
#include "base/KeyHook.h"
#include "base/LDBReader.h"
#include "platform/Registry.h"
#include "base/GrayLayer.h"

namespace {

// A box must have buttons to read even when the language file is missing.
std::pair<BoxButton, QString> Button(BoxButton button, Text label, const char* english) {
    const QString text = LangText(label);
    return {button, text.isEmpty() ? QString::fromLatin1(english) : text};
}

std::vector<std::pair<BoxButton, QString>> ButtonsOf(BoxButtons buttons) {
    const auto ok = Button(BoxOk, Text::Ok, "OK"), cancel = Button(BoxCancel, Text::Cancel, "Cancel");
    const auto yes = Button(BoxYes, Text::Yes, "Yes"), no = Button(BoxNo, Text::No, "No");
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

int ShowMessage(CWnd* owner, const QString& text, const QString& caption, BoxIcon icon, BoxButtons buttons, std::optional<BoxButton> onEnter) {
    const KeyHookPause pause;
    if (!owner) owner = AppState::Get().keyTarget.Get();
    const CDLG_GrayDlg gray(owner);
    return RunMessageBox(owner, text, caption, icon, ButtonsOf(buttons), onEnter);
}

void ShowUpdateMessage(CWnd* owner, Text text, BoxIcon icon) {
    const QString address =
        Registry::Create(AppRegistryKey).Text(QStringLiteral("SupportAddress"), QStringLiteral("your supplier"));
    ShowMessage(owner, (LangText(text) + u'\n' + address).trimmed(), ProductTitle(), icon);
}

bool AskYesNo(CWnd* owner, const QString& text, BoxButton onEnter) {
    return ShowMessage(owner, text, ProductTitle(), BoxIcon::Question, BoxButtons::YesNo, onEnter) == BoxYes;
}

bool MayLeaveUnsaved(CWnd* owner, Text question, const std::function<bool()>& save, bool withCancel) {
    const BoxButtons buttons = withCancel ? BoxButtons::YesNoCancel : BoxButtons::YesNo;
    for (;;) {
        const int answer = ShowMessage(owner, LangText(question), ProductTitle(), BoxIcon::Question, buttons);
        if (answer != BoxYes) return answer == BoxNo;
        if (save()) return true;
        if (withCancel) return false;
    }
}
