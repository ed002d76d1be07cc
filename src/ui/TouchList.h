// The list for fingers. Its high rows, its wide scroll bar and the wiping come from the finger style, as for all lists.
#pragma once

#include "platform/ListCtrl.h"

using CTouchList = CListCtrl;
