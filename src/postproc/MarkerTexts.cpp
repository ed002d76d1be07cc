#include "postproc/MarkerTexts.h"

#include "base/LengthText.h"
#include "setup/ScanSetup.h"

MarkerTexts MarkerTexts::Of(const CCTLT_BScan& view, MarkerPair pair) {
    const ScanSnapshotRecord::Marker &green = view.GetMarkers()[2 * pair], &red = view.GetMarkers()[2 * pair + 1];
    const auto text = [&](bool set, const QString& name, float value) {
        return set ? name.arg(QChar(pair == ThicknessPair ? u'D' : u'X')) + QStringLiteral(" = ") +
                         FormatLength(value, view.GetSetup()->IsInch())
                   : QString();
    };
    return {text(green.set, QStringLiteral("%1g"), green.position), text(red.set, QStringLiteral("%1r"), red.position),
            text(green.set && red.set, QStringLiteral("\u0394%1"), red.position - green.position)};
}

// Older installations with a small screen wrote six texts, the difference first.
MarkerTexts MarkerTexts::Of(const ScanSnapshotRecord& record, MarkerPair pair) {
    const auto list = pair == WidthPair ? ScanSnapshotRecord::WidthTexts : ScanSnapshotRecord::DepthTexts;
    const auto text = [&](size_t index) { return record.GetText(list, index); };
    return record.texts[list].size() > 3 ? MarkerTexts{text(1), text(2), text(0)}
                                         : MarkerTexts{text(0), text(1), text(2)};
}
