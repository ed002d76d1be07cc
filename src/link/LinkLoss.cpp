#include "link/LinkLoss.h"

#include "base/LDBReader.h"

QString DescribeLinkLoss(LinkLoss loss) {
    static constexpr Text Reasons[] = {Text::LinkNotAccepted, Text::LinkClosed, Text::LinkBroken, Text::LinkDamaged,
                                       Text::LinkNoAnswer};
    return LangText(Reasons[size_t(loss)]);
}
