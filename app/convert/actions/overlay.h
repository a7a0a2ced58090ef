// Lets Qt draw on a picture. Its painter knows neither our rows nor sides above 32767 pixels, so it paints
// transparent tiles, which are laid on the picture.
#pragma once

#include <QPainter>
#include <QRegion>
#include <functional>

#include "libtvk/api/bitmap.h"

inline QRect rectOf(const TVK_BITMAP& picture)
{
    return {0, 0, picture.Width, picture.Height};
}

// Only the region changes. paint is called for each tile of it, and works in the picture's coordinates; it
// may throw std::bad_alloc. The picture becomes true colour. False without memory.
bool paintOver(TVK_BITMAP* picture, const QRegion& region,
               const std::function<void(QPainter& painter, const QRect& tile)>& paint);

// A bitmap that shows the image's own pixels, which must be of that type.
TVK_BITMAP viewOf(QImage& image, tvkPixelType type);
