// Lets a list follow the finger that wipes over it. The list hears of a touch only when the finger lifts where it came
// down, so a wipe selects nothing. The finger style gives this to every list, tree and drop-down list.
#pragma once

class QAbstractItemView;

void FollowWipes(QAbstractItemView& view);  // for the rest of its life; a second call changes nothing
