// Pictures of the library as Qt images, and back.
#pragma once

#include <QImage>
#include <QRect>

#include "libtvk/api/bitmap.h"

namespace TVK {

// The whole bitmap when the rectangle misses it.
QImage toQImage(const TVK_BITMAP& bitmap, const QRect& rect);
// A new bitmap, the caller's to release. False for formats that it does not take, or when out of memory.
bool fromQImage(const QImage& image, TVK_BITMAP& bitmap);

}  // namespace TVK
