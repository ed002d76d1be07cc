// The scan files that the program brings along: common plates, pipes, girth welds and joints, and one K-Pattern
// channel. Only a scan that is already running can be saved as a file, so without these a fresh installation could
// inspect nothing. The picker calls this whenever it opens.
#pragma once

#include "platform/WriteResult.h"

// Writes the files of the unit in use, once: deleted ones stay away until the folder of their kind is gone, too.
// Replaces nothing. After a failure the next call tries again.
WriteResult WriteStarterFiles();

// By the same rules the sets of some thicker parts with a TOFD channel. The large menu calls this before it offers the
// saved sets.
WriteResult WriteStarterSets();
