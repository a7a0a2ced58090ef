// Renders the visible part of a zoomed picture and caches it for repaints. All sizes are in device pixels.
#pragma once

#include "app/core/bridge/bitmapdisplay.h"
#include "app/view/image/bitmaplevels.h"

class PicturePainter {
public:
    void setPicture(const BitmapLevels& picture);
    const BitmapLevels& levels() const { return m_levels; }
    const Bitmap& bitmap() const { return m_levels.picture(); }
    bool isTransparent() const;

    const BitmapDisplay& display() const { return m_display; }
    BitmapDisplay& changeDisplay();

    // Draws a part of the zoomed picture. corner is the device position of the whole picture's top left.
    void draw(QPainter& painter, const QPoint& corner, const QRect& part, const QSize& zoomed, bool isSmooth);

private:
    void render(const QRect& part, const QSize& largestPart);
    bool scalesSmoothly() const;
    BitmapDisplay displayForScaled() const;

    BitmapLevels m_levels;
    BitmapDisplay m_display;

    QImage m_cache;
    QRect m_cachedPart;  // null when the cache holds nothing
    QSize m_zoomed;
    bool m_isSmooth = false;
};
