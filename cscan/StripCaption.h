// The words above a strip, in whatever room there is: the caption, and the check box for the overlaps. The collection
// owns the boxes; its painter draws the captions.
#pragma once

#include "platform/Button.h"
#include "platform/Surface.h"

// At the bottom of the room, and turned where a narrow room would make it smaller otherwise. The parts, or the words of
// a single one, stand in one line or in one each; the font shrinks from 9 to 6 points, then the text is cut.
void DrawStripCaption(Surface& to, const QRect& room, const QStringList& parts, bool selected);

// All of it takes a finger. Its text stands below the mark, so that it fits above a narrow strip.
class COverlapCheckBox : public CButton {
 public:
    COverlapCheckBox() : CButton(ButtonKind::CheckBox) {}

 protected:
    void OnPaint(QPainter& painter) override;
};
