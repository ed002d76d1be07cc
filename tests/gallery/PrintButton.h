// The gallery's PRINT button: asks where to, and prints a sample report with every kind of object.
#pragma once

#include "ui/SmallButton.h"

class PrintButton : public CSmallButton {
 public:
    void Click() override;
};
