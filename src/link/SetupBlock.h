// A set-up as B-scans, maps and results hold it: its seven parts, its gain table and its coupling check. Their readers
// and writers call these, and go on with what only their kind of file has.
#pragma once

#include "base/FileResult.h"

class CCoupling;
class FileReader;
class FileWriter;
class ScanSetup;

enum class CouplingForm { Body, Full };  // maps and older files have only the body

// Without `coupling` the check is written as switched off.
void WriteSetupBlock(FileWriter& file, const ScanSetup& setup, const CCoupling* coupling, CouplingForm form);

struct SetupBlock {
    FileResult result = FileResult::Unreadable;
    bool checksCoupling = false;  // as the file says, also for a set-up that can't check
};
// The values as they are stored; nothing follows from them yet. A failure leaves a part of them in the set-up.
SetupBlock ReadSetupBlock(FileReader& file, ScanSetup& setup, CouplingForm form);
