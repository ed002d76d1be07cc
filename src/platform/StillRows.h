// Lets the rows of a list stay where they are when the list grows or loses rows at its end: else they would slide under
// a finger that is aimed at another one. What stays empty below them goes as the operator scrolls back.
#pragma once

class QAbstractItemView;

void KeepRowsInPlace(QAbstractItemView& list);
