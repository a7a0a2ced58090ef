// Lets Qt draw on a picture. QPainter supports neither our pixel layouts nor sides above 32767 pixels, so it
// paints on transparent tiles, which are then composited onto the picture.
#pragma once

#include <QPainter>
#include <QRegion>
#include <array>
#include <functional>

#include "libtvk/api/bitmap.h"

inline QRect rectOf(const TVK_BITMAP& picture)
{
    return {0, 0, picture.Width, picture.Height};
}

// Only the region changes. `paint` is called for each tile of it, in picture coordinates, and may throw
// std::bad_alloc. The picture becomes true colour. Returns false when out of memory.
bool paintOver(TVK_BITMAP* picture, const QRegion& region,
               const std::function<void(QPainter& painter, const QRect& tile)>& paint);

// A chosen colour (red, green, blue, alpha) as the picture's colour space has it.
std::array<uint8_t, 4> colourIn(const TVK_BITMAP& picture, std::array<uint8_t, 4> colour);

// A bitmap that shares the image's pixels, which must be of the given type.
TVK_BITMAP viewOf(QImage& image, tvkPixelType type);
