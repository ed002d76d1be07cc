// Maps world values (millimetres) to the pixels of one drawing surface and back. Views that draw a weld, a probe or
// rays own one.
#pragma once

class CViewTransformer {
 public:
    // The world's size covers the pixels 0 to count - 1; the signs (1 or -1) give the direction in which values grow.
    void Set(float worldWidth, float worldHeight, int pixelsX, int pixelsY, int originX, int originY, int signX,
             int signY);

    // Clamped to 16 bits: a point far outside stays outside instead of coming back on the other side.
    int WorldToScreenX(float x) const { return m_x.ToScreen(x); }
    int WorldToScreenY(float y) const { return m_y.ToScreen(y); }
    float ScreenToWorldX(int pixel) const { return m_x.ToWorld(pixel); }
    float ScreenToWorldY(int pixel) const { return m_y.ToWorld(pixel); }

 private:
    struct Axis {
        float world = 0;
        int pixels = 0;
        int origin = 0;
        int sign = 1;

        int ToScreen(float value) const;
        float ToWorld(int pixel) const;
    };
    Axis m_x, m_y;
};
