// How the reviews of single scans write their values, and how far they let the gain go. No window.
#pragma once

#include <QString>

class ScanSetup;

QString FormatReviewLength(const ScanSetup& setup, float length);        // "12.3 mm", "0.48 in"
QString FormatFilterLevel(const ScanSetup& setup, bool dac, int level);  // "12.5 dB"; "OFF" for FilterOff

// After each load: stored samples can be amplified only so far from the gain that they were recorded with.
void LimitGainAround(ScanSetup& setup, float recordedGain);
