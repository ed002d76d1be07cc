// Labels, pictures and group frames: controls that only show something. Colours come from the parent at each paint;
// clicks go through to what lies behind.
#pragma once

#include <QPixmap>

#include "platform/Window.h"

enum class StaticKind { Text, GroupBox };

class CStatic : public CWnd {
 public:
    explicit CStatic(StaticKind kind = StaticKind::Text);

    void SetKind(StaticKind kind);
    void SetAlignment(Qt::Alignment alignment);  // left and top unless set; lines break at words
    void SetSunken(bool sunken);
    // An icon or bitmap in the middle, in its own size; it replaces the text. A null pixmap brings the text back.
    void SetPicture(const QPixmap& picture);

 protected:
    void OnPaint(QPainter& painter) override;

 private:
    void PaintGroup(QPainter& painter, const ControlColors& colors);

    StaticKind m_kind;
    Qt::Alignment m_alignment = Qt::AlignLeft | Qt::AlignTop;
    bool m_sunken = false;
    QPixmap m_picture;
};
