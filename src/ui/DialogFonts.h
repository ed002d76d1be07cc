// The fonts that dialogs share, from the first font family of the chosen language: 8 points bold for labels and check
// boxes, 8 points regular for lists and drop-down lists, 9 points bold for what stands out.
#pragma once

#include <QFont>

QFont DialogBoldFont();
QFont DialogFont();
QFont DialogBoldFont9();
QFont CaptionFont();  // the title of a dialog
