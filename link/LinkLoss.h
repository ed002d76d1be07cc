// Why the link to the instrument ended or never came about, and how the operator is told. The instrument session finds
// the reason; the application and the connect screen tell it.
#pragma once

#include <QString>

class CWnd;

enum class LinkLoss {
    NotAccepted,  // refused, or nobody is at that address
    Closed,       // by the instrument
    Broken,       // the network carries nothing any more
    Damaged,      // what came can't be frames
    NoAnswer      // to the request for a mode
};

QString DescribeLinkLoss(LinkLoss loss);
// The message that the connection failed, and below it the session's reason when it has one.
void TellLinkLoss(CWnd* owner);
