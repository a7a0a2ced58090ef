/*
 * Carries Qt painting over to library pictures. paintOver makes the picture true colour, cuts the
 * region to its bounds and gives each tile to paintTile, which lets the callback draw, adapts the
 * layer to the picture's colour space and blends it in. colourIn sends a single pixel through the
 * same adaptation. viewOf lets the library work on a Qt image without a copy, so the image must
 * outlive its view.
 */
#include "app/convert/actions/overlay.h"

#include <algorithm>

#include "libtvk/api/compose.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/exceptions.h"

namespace {

// At 4 bytes per pixel a full tile takes 16 MiB, however large the picture is.
const int tileSide = 2048;

// Gives sRGB pixels the picture's colour space.
short adaptTo(const TVK_BITMAP& picture, TVK_BITMAP* view)
{
    if (tvkIsSrgb(&picture))
        return tvkOk;
    const short failure = tvkConvertToProfile(view, nullptr, picture.Metadata);
    // Done after a failure too: callers drop the view without freeing it, so a profile attached to
    // it would stay allocated.
    tvkRemoveMetadata(&view->Metadata, tvkMetaIcc);
    return failure;
}

short paintTile(TVK_BITMAP* picture, const QRect& tile,
                const std::function<void(QPainter&, const QRect&)>& paint)
{
    QImage layer(tile.size(), QImage::Format_ARGB32_Premultiplied);
    if (layer.isNull())
        return tvkNoMemory;
    layer.fill(Qt::transparent);
    {
        // The inner scope ends the painter before the layer is converted.
        QPainter painter(&layer);
        // Lets `paint` use picture coordinates: in a tile that starts at x = 2048, picture column
        // 2050 lands in layer column 2.
        painter.translate(-tile.topLeft());
        paint(painter, tile);
    }
    // Qt paints with premultiplied alpha, but the view declares plain RGBA, so the colours must be
    // divided by alpha again.
    layer.convertTo(QImage::Format_RGBA8888);
    if (layer.isNull())
        return tvkNoMemory;
    TVK_BITMAP view = viewOf(layer, tvkTypeRgba);
    if (const short failure = adaptTo(*picture, &view))
        return failure;
    const int opaque = 255, useAlpha = true;
    return tvkBitblt(&view, nullptr, picture, tile.x(), tile.y(), opaque, useAlpha);
}

}  // namespace

bool paintOver(TVK_BITMAP* picture, const QRegion& region,
               const std::function<void(QPainter&, const QRect&)>& paint)
{
    if (tvkMakeTrueColour(picture))
        return false;
    // A part 5000 pixels wide gives tiles at 0, 2048 and 4096, the last cut to 904. If one fails,
    // the tiles before it stay painted.
    for (const QRect& part : region& rectOf(*picture))
        for (int y = part.top(); y <= part.bottom(); y += tileSide)
            for (int x = part.left(); x <= part.right(); x += tileSide)
                if (tvkCatch(
                        [&] { return paintTile(picture, QRect(x, y, tileSide, tileSide) & part, paint); }))
                    return false;
    return true;
}

std::array<uint8_t, 4> colourIn(const TVK_BITMAP& picture, std::array<uint8_t, 4> colour)
{
    QImage pixel(1, 1, QImage::Format_RGBA8888);
    pixel.fill(QColor(colour[0], colour[1], colour[2]));
    TVK_BITMAP view = viewOf(pixel, tvkTypeRgba);
    // If the conversion fails, the colour stays as given. Alpha is kept in either case.
    if (!adaptTo(picture, &view))
        std::copy_n(view.Data, 3, colour.begin());
    return colour;
}

TVK_BITMAP viewOf(QImage& image, tvkPixelType type)
{
    TVK_BITMAP view = {};
    view.Width = image.width();
    view.Height = image.height();
    view.BytesPerLine = image.bytesPerLine();
    view.Type = type;
    view.BytePerPixel = view.ComponentsPerPixel = uint16_t(image.depth() / 8);
    view.BitsPerComponent = 8;
    // QImage aligns its rows to 4 bytes.
    view.Pack = 4;
    view.ColorUsed = type == tvkTypeGrey ? 256 : 0;
    view.TransparentIndex = -1;
    view.Data = image.bits();
    // Keeps the library from freeing memory that belongs to the QImage.
    view.DataNotOwned = true;
    return view;
}
