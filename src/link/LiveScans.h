// Owns the scans of the live inspection; the program's hub only lists them, in the order in which they are fired. The
// picker adds and removes them, the preview adds those of an opened set, and whoever ends the inspection clears them.
#pragma once

#include <memory>
#include <vector>

#include "setup/ScanSetup.h"

class LiveScans {
 public:
    static LiveScans& Get();

    void Add(std::unique_ptr<ScanSetup> scan) { m_scans.push_back(std::move(scan)); }  // the hub lists it already
    void Remove(const ScanSetup* scan);
    void Clear();

 private:
    std::vector<std::unique_ptr<ScanSetup>> m_scans;
};
