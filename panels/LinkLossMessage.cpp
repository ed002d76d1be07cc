#include "panels/LinkLossMessage.h"

#include <QScopedValueRollback>

#include "base/LDBReader.h"
#include "link/InstrumentSession.h"
#include "ui/MessageBox.h"

void TellLinkLoss(CWnd* owner) {
    // A link that breaks while a screen waits for an answer is noticed by the session and by that screen.
    static bool beingTold = false;
    if (beingTold) return;
    const QScopedValueRollback telling(beingTold, true);
    QString text = LangText(Text::ConnectionFailed);
    if (const InstrumentSession* session = InstrumentSession::Get(); session && session->GetLoss())
        text += u'\n' + DescribeLinkLoss(*session->GetLoss());
    ShowMessage(owner, text, BoxIcon::Error);
}
