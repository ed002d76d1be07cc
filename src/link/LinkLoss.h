// Why the link to the instrument ended or never came about. The instrument session finds the reason; the operator is
// told by panels/LinkLossMessage.h.
#pragma once

#include <QString>

enum class LinkLoss {
    NotAccepted,  // refused, or nobody is at that address
    Closed,       // by the instrument
    Broken,       // the network carries nothing any more
    Damaged,      // what came can't be frames
    NoAnswer      // to the request for a mode
};

QString DescribeLinkLoss(LinkLoss loss);
