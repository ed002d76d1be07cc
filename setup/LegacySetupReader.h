// Converts set-up files from before the file header to the present form, in place. The layouts of these files are not
// known here, so every conversion refuses its file; callers show the usual message for an unreadable file.
#pragma once

#include <QString>

class ScanSetup;

class CLegacySetupReader {
 public:
    enum Result { Converted = 0, Unreadable = 2 };

    explicit CLegacySetupReader(ScanSetup&) {}

    // Neither the file nor the set-up changes unless the result is Converted.
    Result ConvertSectorBScanFile(const QString&) { return Unreadable; }
    Result ConvertCuBScanFile(const QString&) { return Unreadable; }
};
