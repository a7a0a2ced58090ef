/*
 * Copies pictures between the library's bitmaps and QImage, row by row because the two may pad
 * their rows differently. Pixels of one bit or one byte keep their values, with a colour table
 * added for Qt; larger ones are converted between the bitmap's byte order and QRgb. The result has
 * its own memory in both directions.
 */
#include "qtimage.h"

#include <algorithm>
#include <cstring>

namespace {

QImage::Format formatOf(const TVK_BITMAP& bitmap)
{
    if (bitmap.Type == tvkTypeBit)
        return QImage::Format_Mono;
    // This includes grey pictures, for which toQImage() adds a table of greys.
    if (bitmap.BytePerPixel == 1)
        return QImage::Format_Indexed8;
    return bitmap.Type & tvkAlphaTypes ? QImage::Format_ARGB32 : QImage::Format_RGB32;
}

QVector<QRgb> greys(const TVK_BITMAP& bitmap)
{
    // At least 2 levels keep the divisor above zero. With 16 levels the greys are 0, 17, 34 and so
    // on up to 255. The table has 256 entries in any case, so that every byte value has one.
    const int levels = std::clamp(int(bitmap.ColorUsed), 2, 256);
    QVector<QRgb> table(256);
    for (int i = 0; i < levels; ++i) {
        const int grey = i * 255 / (levels - 1);
        table[i] = qRgb(grey, grey, grey);
    }
    return table;
}

QVector<QRgb> colours(const TVK_BITMAP& bitmap)
{
    const unsigned char* const map = bitmap.ColorMap;
    QVector<QRgb> table(std::clamp(int(bitmap.ColorUsed), 0, 256));
    // The map holds blocks of 256 reds, greens and blues: entry 5 consists of the bytes 5, 261 and
    // 517.
    for (int i = 0; i < table.size(); ++i)
        table[i] = qRgb(map[i], map[256 + i], map[512 + i]);
    return table;
}

void copyBits(const unsigned char* from, int firstColumn, int count, unsigned char* to)
{
    // From a byte boundary whole bytes can be copied, rounded up: 10 pixels take 2 bytes. From
    // column 3, each bit has to move to another position within its byte.
    if (firstColumn % 8 == 0) {
        memcpy(to, from + firstColumn / 8, size_t(count + 7) / 8);
        return;
    }
    for (int x = 0; x < count; ++x)
        tvkCleanAndSetBitAtBuffer(to, x, tvkGetBitAtBuffer(from, firstColumn + x));
}

void copyColours(const TVK_BITMAP& bitmap, const unsigned char* from, int count, QRgb* to)
{
    int red, green, blue, alpha;
    GetComponentIndex(&bitmap, &red, &green, &blue, &alpha);
    // A negative index means that there is no alpha. The 255 also sets the upper byte as
    // Format_RGB32 expects it.
    for (int x = 0; x < count; ++x, from += bitmap.BytePerPixel)
        to[x] = qRgba(from[red], from[green], from[blue], alpha < 0 ? 255 : from[alpha]);
}

void copyColours(const QRgb* from, int count, const TVK_BITMAP& bitmap, unsigned char* to)
{
    for (int x = 0; x < count; ++x, to += bitmap.BytePerPixel) {
        to[0] = uint8_t(qRed(from[x]));
        to[1] = uint8_t(qGreen(from[x]));
        to[2] = uint8_t(qBlue(from[x]));
        if (bitmap.Type == tvkTypeRgba)
            to[3] = uint8_t(qAlpha(from[x]));
    }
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
        // Premultiplied colours are already darkened by their alpha; without it they show the
        // picture over black.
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
    // A null rect, or one entirely outside, selects the whole picture. Others are clipped: of 20 x
    // 20 pixels at (90, 70) in a picture of 100 x 80, 10 x 10 remain.
    const QRect area = rect.intersects(whole) ? rect & whole : whole;
    QImage image(area.size(), formatOf(bitmap));
    if (image.isNull())
        return image;
    for (int y = 0; y < area.height(); ++y) {
        const unsigned char* const from = tvkRow(&bitmap, area.y() + y);
        unsigned char* const to = image.scanLine(y);
        if (bitmap.Type == tvkTypeBit)
            copyBits(from, area.x(), area.width(), to);
        else if (bitmap.BytePerPixel == 1)
            memcpy(to, from + area.x(), size_t(area.width()));
        else
            copyColours(bitmap, from + ptrdiff_t(area.x()) * bitmap.BytePerPixel, area.width(),
                        reinterpret_cast<QRgb*>(to));
    }
    if (bitmap.Type == tvkTypeGrey)
        image.setColorTable(greys(bitmap));
    else if (bitmap.ColorMap)
        image.setColorTable(colours(bitmap));
    return image;
}

bool fromQImage(const QImage& image, TVK_BITMAP& bitmap)
{
    // This format has the leftmost pixel in the lowest bit, but the bitmap needs it in the
    // highest. The converted image does not come here again, so the recursion ends after one step.
    if (image.format() == QImage::Format_MonoLSB)
        return fromQImage(image.convertToFormat(QImage::Format_Mono), bitmap);
    const int type = typeFor(image);
    // The type is tested first, so an image without a counterpart leaves the bitmap untouched.
    if (!type || !tvkAllock(&bitmap, type, 4, image.width(), image.height()))
        return false;
    for (int y = 0; y < image.height(); ++y) {
        const unsigned char* const from = image.constScanLine(y);
        unsigned char* const to = tvkRow(&bitmap, y);
        if (image.depth() <= 8)
            memcpy(to, from, size_t(image.width() * image.depth() + 7) / 8);
        else
            copyColours(reinterpret_cast<const QRgb*>(from), image.width(), bitmap, to);
    }
    return true;
}

}  // namespace TVK
