// A picture with copies of half, a quarter, an eighth ... of its size. Whatever the zoom, a smooth view is
// made of at most four times as many pixels as it has.
#pragma once

#include <vector>

#include "app/core/bridge/bitmap.h"

class BitmapLevels {
public:
    BitmapLevels() = default;
    explicit BitmapLevels(const Bitmap& picture) : m_picture(picture) {}  // without copies

    static BitmapLevels reduce(const Bitmap& picture);  // reads all pixels: for other threads

    const Bitmap& picture() const { return m_picture; }
    bool needsReducing() const;
    const Bitmap& levelFor(const QSize& size) const;  // the smallest that is at least so large

private:
    Bitmap m_picture;
    std::vector<Bitmap> m_reduced;
    bool m_isReduced = false;
};
