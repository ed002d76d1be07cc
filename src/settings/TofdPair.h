// A TOFD pair: the first probe of each side, facing each other across the weld. What the scans don't say is computed
// here. The preview tunes a pair in the pulser-receiver dialog, a set's record asks whether its probes can make one,
// the starter sets hold some. No widgets.
#pragma once

#include <memory>
#include <optional>

#include "settings/PulrecRules.h"

enum class TofdPairUse {
    Live,     // the only set-up in the program's hub; Gain and Pulse Width are those last set in its slot
    Computed  // in no hub, with the defaults of both
};

// The task must name a scan on each side. Where the probes allow no beam, the pair's law isn't valid.
std::unique_ptr<ScanSetup> MakeTofdPair(const PulrecTask& task, TofdPairUse use);

// What depths are computed by, as the beams have it. The operator's own values hold until the beams move.
struct TofdMeasures {
    float base = 0, probeDelay = 0;

    bool operator==(const TofdMeasures&) const = default;
};
std::optional<TofdMeasures> MeasureTofdPair(const ScanSetup& pair, const PulrecTask& task);  // none without a beam
// The window is placed anew when lateral wave or back wall would be outside.
void SetTofdMeasures(ScanSetup& pair, const PulrecTask& task, const TofdMeasures& measures);
