// The beams that the live inspection fires besides those of its set-ups. The preview screen makes and drops them; the
// live screens and the C-scan read them, in this order behind the set-ups' samples.
#pragma once

#include <array>
#include <memory>

#include "link/Coupling.h"
#include "link/Tofd.h"

struct ExtraBeams {
    std::unique_ptr<CCoupling> west, east;       // none: no coupling check on that side
    std::array<std::unique_ptr<CTofd>, 4> tofd;  // phased-array TOFD records by channel

    static ExtraBeams& Get() {
        static ExtraBeams beams;
        return beams;
    }
};
