// A picture with its mipmaps: copies at 1/2, 1/4, 1/8 ... of its size. At any zoom, smooth scaling then reads
// at most four source pixels per output pixel.
#pragma once

#include <vector>

#include "app/core/bridge/bitmap.h"

class BitmapLevels {
public:
    BitmapLevels() = default;
    explicit BitmapLevels(const Bitmap& picture) : m_picture(picture) {}  // no reduced copies

    static BitmapLevels reduce(const Bitmap& picture);  // slow; call it on a worker thread

    const Bitmap& picture() const { return m_picture; }
    bool needsReducing() const;
    const Bitmap& levelFor(const QSize& size) const;  // the smallest level of at least this size

private:
    Bitmap m_picture;
    std::vector<Bitmap> m_reduced;
    bool m_isReduced = false;
};
