/*
 * Copies pixels between the library's bitmaps and QImage, row by row, since the two may pad their
 * rows differently. Bits and single bytes are taken over as they are, while true colour goes
 * through a PixelMover to or from Qt's 32-bit layout. Each result has its own pixels, so the
 * source can be freed afterwards.
 */
#include "app/core/bridge/qtimage.h"

#include <algorithm>
#include <cstring>

#include "libtvk/ops/frame/rows.h"

namespace {

const int pixelsOfQt = tvkTypeBgra;  // a QRgb, as it lies in memory

QImage::Format formatOf(const TVK_BITMAP& bitmap)
{
    if (bitmap.Type == tvkTypeBit)
        return QImage::Format_Mono;
    // Grey and palette pictures share this format; their colour tables make the difference.
    if (bitmap.BytePerPixel == 1)
        return QImage::Format_Indexed8;
    return bitmap.Type & tvkAlphaTypes ? QImage::Format_ARGB32 : QImage::Format_RGB32;
}

// Opaque, whatever the palette says.
QVector<QRgb> colourTable(const TVK_BITMAP& bitmap)
{
    Colour colours[256];
    tvkGetColours(bitmap, colours);
    // The clamp keeps the count within the array of 256. Grey gets all 256 entries, so that each
    // byte value has a colour.
    const int used = std::clamp(int(bitmap.ColorUsed), 0, 256);
    QVector<QRgb> table(bitmap.Type == tvkTypeGrey ? 256 : used);
    for (int i = 0; i < table.size(); ++i)
        table[i] = qRgb(colours[i].red, colours[i].green, colours[i].blue);
    return table;
}

void copyBits(const unsigned char* from, int firstColumn, int count, unsigned char* to)
{
    // On a byte boundary whole bytes are copied: from column 16, 10 pixels are the 2 bytes
    // starting at byte 2. The last byte may bring along bits beyond the width. Other offsets, such
    // as column 3, need each bit moved to a new place.
    if (firstColumn % 8 == 0) {
        memcpy(to, from + firstColumn / 8, size_t(count + 7) / 8);
        return;
    }
    for (int x = 0; x < count; ++x)
        tvkCleanAndSetBitAtBuffer(to, x, tvkGetBitAtBuffer(from, firstColumn + x));
}

// 0 for formats without a counterpart.
int typeFor(const QImage& image)
{
    switch (image.depth()) {
        case 1:
            return tvkTypeBit;
        case 8:
            return tvkTypeGrey;
    }
    switch (image.format()) {
        case QImage::Format_RGB32:
        case QImage::Format_ARGB32_Premultiplied:
            return tvkTypeRgb;
        case QImage::Format_ARGB32:
            return tvkTypeRgba;
        default:
            return 0;
    }
}

}  // namespace

namespace TVK {

QImage toQImage(const TVK_BITMAP& bitmap, const QRect& rect)
{
    if (!bitmap.Data || bitmap.BitsPerComponent > 8)
        return {};
    const QRect whole(0, 0, bitmap.Width, bitmap.Height);
    // In a bitmap of 100 x 80, a rectangle of 50 x 50 at (90, 70) is clipped to 10 x 10. An empty
    // one, as from {}, intersects nothing and so gives the whole.
    const QRect area = rect.intersects(whole) ? rect & whole : whole;
    QImage image(area.size(), formatOf(bitmap));
    if (image.isNull())
        return image;
    const bool isColour = bitmap.Type & tvkTrueColourTypes;
    // Set up once for all rows. For bits, grey and palettes it is only a placeholder that the loop
    // does not use.
    const PixelMover mover(isColour ? bitmap.Type : int(tvkTypeGrey), pixelsOfQt);
    for (int y = 0; y < area.height(); ++y) {
        const unsigned char* const from = tvkRow(&bitmap, area.y() + y);
        unsigned char* const to = image.scanLine(y);
        if (bitmap.Type == tvkTypeBit)
            copyBits(from, area.x(), area.width(), to);
        else if (isColour)
            mover.move(from + ptrdiff_t(area.x()) * bitmap.BytePerPixel, to, area.width());
        else
            memcpy(to, from + area.x(), size_t(area.width()));
    }
    if (bitmap.Type & (tvkTypeGrey | tvkTypePalette))
        image.setColorTable(colourTable(bitmap));
    return image;
}

bool fromQImage(const QImage& image, TVK_BITMAP& bitmap)
{
    // The library's bits correspond to Format_Mono, so rows with the reverse bit order are
    // converted first.
    if (image.format() == QImage::Format_MonoLSB)
        return fromQImage(image.convertToFormat(QImage::Format_Mono), bitmap);
    const int type = typeFor(image);
    // tvkAllock returns zero when it fails, so here zero does not mean success.
    if (!type || !tvkAllock(&bitmap, type, 4, image.width(), image.height()))
        return false;
    const bool isColour = image.depth() == 32;
    const PixelMover mover(pixelsOfQt, isColour ? type : int(tvkTypeRgb));
    // The last byte of a Mono row may be partly used: 10 pixels take (10 + 7) / 8 = 2 bytes.
    for (int y = 0; y < image.height(); ++y) {
        if (isColour)
            mover.move(image.constScanLine(y), tvkRow(&bitmap, y), image.width());
        else
            memcpy(tvkRow(&bitmap, y), image.constScanLine(y), size_t(image.width() * image.depth() + 7) / 8);
    }
    return true;
}

}  // namespace TVK
