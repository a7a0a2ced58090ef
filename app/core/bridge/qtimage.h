// Conversion between the library's bitmaps and QImage.
#pragma once

#include <QImage>
#include <QRect>

#include "libtvk/api/bitmap.h"

namespace TVK {

// Converts the whole bitmap if the rectangle lies outside it.
QImage toQImage(const TVK_BITMAP& bitmap, const QRect& rect);
// Creates a bitmap that the caller must free. False for unsupported image formats, or when out of memory.
bool fromQImage(const QImage& image, TVK_BITMAP& bitmap);

}  // namespace TVK
