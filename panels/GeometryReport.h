// The weld's section of a report: its picture and its values, with the drawings that explain them. The builders of the
// live and review reports call it.
#pragma once

#include <QString>

class CPrinter;
class ScanSetup;

// A title stands as a line above the picture; the header of the pages stays as it is. Without a weld: nothing.
void PrintWeldGeometry(CPrinter& printer, const ScanSetup& setup, const QString& title, bool newPage);
