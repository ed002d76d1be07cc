// Lists for fingers: high rows and a wide scroll bar. The folder tree and the file dialogs use it; any other list can.
#pragma once

#include "platform/ListCtrl.h"

class QAbstractItemView;

void MakeTouchable(QAbstractItemView& view);

class CTouchList : public CListCtrl {
 public:
    explicit CTouchList(bool checkBoxes = false);
};
