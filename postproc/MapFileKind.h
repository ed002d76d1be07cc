// How the files of a single C-scan (msc, tmc, cas) are named and where they lie, for the two reviews that save them.
#pragma once

#include "ui/FileDialogEx.h"

class ScanSetup;

// For that set-up's technique, in the folder of single scans, which is made. To save: with the next free name.
FileQuestion MakeMapFileQuestion(const ScanSetup& setup, bool open);
