// The message boxes of installer and uninstaller. Their texts are English: no language has been chosen yet.
#pragma once

#include "platform/UiHost.h"

inline void TellInSetup(CWnd* owner, const QString& text, const QString& caption, BoxIcon icon) {
    RunMessageBox(owner, text, caption, icon, {{BoxOk, QStringLiteral("OK")}});
}

// Each question is whether something shall be removed, so Enter says no.
inline bool AskInSetup(CWnd* owner, const QString& question, const QString& caption) {
    return RunMessageBox(owner, question, caption, BoxIcon::Question,
                         {{BoxYes, QStringLiteral("Yes")}, {BoxNo, QStringLiteral("No")}}, BoxNo) == BoxYes;
}
