/*
 * Turns a rectangle of a picture into a QImage for the screen. The zooming methods first build a
 * scaled Bitmap with scalePart or scaleRect, which differ in whose coordinates the rectangle uses,
 * and wholeImage then sends that result through qCopy. Gamma, channel choice and palette
 * transparency are thus applied after scaling, by the copy method that copyInside picks for the
 * pixel type. The static methods stop at the scaled Bitmap and know nothing of these display
 * settings. Input that cannot be shown, or an empty rectangle, gives a null result.
 */
#include "app/core/bridge/bitmapdisplay.h"

#include <algorithm>
#include <cmath>

#include "app/core/bridge/scaledrows.h"

namespace {

// The null test must come first, because size() and bitsPerComponent() dereference the record.
bool canBeShown(const Bitmap& bitmap)
{
    return !bitmap.isNull() && !bitmap.size().isEmpty() && bitmap.bitsPerComponent() <= 8;
}

// A part of the scaled picture, or null when out of memory.
Bitmap scale(const Bitmap& bitmap, const ScaledAxis& columns, const ScaledAxis& rows)
{
    Bitmap scaled(columns.size(), rows.size(), scaledType(*bitmap.bitmap()));
    if (!scaled.isNull())
        scaleRows(*bitmap.bitmap(), columns, rows, scaled.bitmap());
    return scaled;
}

// The rectangle is in the coordinates of the scaled picture.
Bitmap scalePart(const Bitmap& bitmap, const QRect& rect, const QSize& whole, bool isSmooth)
{
    // Clipping can make the result smaller than the rectangle: with a scaled size of 100 x 50, a
    // rectangle 40 wide at x = 80 gives 20 columns. An empty scaled size ends here too, so no axis
    // is built from it.
    const QRect part = rect & QRect(QPoint(), whole);
    if (!canBeShown(bitmap) || part.isEmpty())
        return {};
    if (whole == bitmap.size())
        return bitmap.copy(part);
    return scale(bitmap, ScaledAxis(bitmap.width(), whole.width(), part.x(), part.width(), isSmooth),
                 ScaledAxis(bitmap.height(), whole.height(), part.y(), part.height(), isSmooth));
}

// The rectangle is in the coordinates of the unscaled picture.
Bitmap scaleRect(const Bitmap& bitmap, const QRect& rect, const QSize& output, bool isSmooth)
{
    // An empty rectangle must be refused here, as its sides are divisors below.
    if (!canBeShown(bitmap) || rect.isEmpty() || output.isEmpty())
        return {};
    const QRect part = rect & QRect(QPoint(), bitmap.size());
    if (part.isEmpty())
        return {};
    // If the rectangle is clipped to the picture, the output shrinks in proportion.
    const qint64 width = qint64(output.width()) * part.width() / rect.width();
    // For a picture 100 wide, a rectangle 100 wide at x = 50 and an output of 200, the part is 50
    // wide, so the width becomes 200 * 50 / 100 = 100. The products are made in 64 bits, and the
    // division rounds down, so a thin part can end up with no pixels at all.
    const qint64 height = qint64(output.height()) * part.height() / rect.height();
    if (width < 1 || height < 1)
        return {};
    if (width == part.width() && height == part.height())
        return bitmap.copy(part);
    // ScaledAxis wants the size of the whole scaled picture and an offset in it, so both are
    // derived from the part's zoom. In the example above, the whole is 100 * 100 / 50 = 200 wide,
    // and the part starts at 50 * 100 / 50 = 100.
    return scale(bitmap,
                 ScaledAxis(bitmap.width(), width * bitmap.width() / part.width(),
                            part.x() * width / part.width(), int(width), isSmooth),
                 ScaledAxis(bitmap.height(), height * bitmap.height() / part.height(),
                            part.y() * height / part.height(), int(height), isSmooth));
}

// Copies a scaled picture in full. It goes through qCopy so that gamma and channel choice act on
// zoomed pictures as on unscaled ones.
QImage wholeImage(const BitmapDisplay& display, const Bitmap& bitmap)
{
    return bitmap.isNull() ? QImage() : display.qCopy(bitmap, 0, 0, bitmap.width(), bitmap.height());
}

// One-bit pictures stay black and white.
bool canBeSmooth(const Bitmap& bitmap)
{
    return !bitmap.isNull() && bitmap.type() != tvkTypeBit;
}

}  // namespace

void BitmapDisplay::setGamma(double gamma)
{
    m_gamma = gamma;
    // A gamma near 1 changes nothing, and one near zero or below cannot be inverted, so both
    // switch the correction off. The table then keeps its old values, which is why its users must
    // look at m_useGamma first. With gamma 2, the entry for 64 becomes 128, the 0.5 rounding to
    // the nearest value.
    m_useGamma = gamma > 0.001 && std::abs(gamma - 1) > 0.001;
    for (int i = 0; m_useGamma && i < 256; ++i)
        m_gammaTable[size_t(i)] = uint8_t(std::pow(i / 255.0, 1 / gamma) * 255 + 0.5);
}

QRgb BitmapDisplay::corrected(QRgb colour) const
{
    if (!m_useGamma)
        return colour;
    return qRgba(m_gammaTable[size_t(qRed(colour))], m_gammaTable[size_t(qGreen(colour))],
                 m_gammaTable[size_t(qBlue(colour))], qAlpha(colour));
}

// Returns an image of the size asked for, even where the rectangle reaches beyond the picture,
// unless nothing of it lies inside.
QImage BitmapDisplay::qCopy(const Bitmap& bitmap, int x, int y, int width, int height) const
{
    const QRect wanted(x, y, width, height);
    const QRect area = canBeShown(bitmap) ? wanted & QRect(QPoint(), bitmap.size()) : QRect();
    if (area.isEmpty())
        return {};
    const QImage image = copyInside(bitmap, area);
    // The image starts at the area's corner, so the wanted rectangle is moved into its
    // coordinates. For a picture 50 wide and a rectangle 100 wide at x = -10, the 50 columns land
    // at column 10. QImage::copy fills the rest with pixel value 0, which is transparent black in
    // ARGB and entry 0 in a palette image.
    return area == wanted ? image : image.copy(wanted.translated(-area.topLeft()));
}

QImage BitmapDisplay::copyInside(const Bitmap& bitmap, const QRect& area) const
{
    // One-bit pictures leave before gamma and the display type are looked at, so neither affects
    // them.
    if (bitmap.type() == tvkTypeBit)
        return bitmap.toQImage(area);
    if (!(bitmap.type() & tvkTrueColourTypes)) {
        const unsigned char* const map = bitmap.tvkColorMap();
        return map && map[tvkColorMapHasAlpha] ? copyColor8a(bitmap, area) : copyGreyOrColor8(bitmap, area);
    }
    // This relies on the order of the enum: the channels come last, and subtracting TypeRed gives
    // 0 to 3 for red, green, blue and alpha. TypeAlpha on a picture without alpha falls through to
    // the ordinary colour copy.
    if (m_type >= TypeRed && (m_type != TypeAlpha || bitmap.type() & tvkAlphaTypes))
        return copyChannel8(bitmap, area, m_type - TypeRed);
    return copyRGBA8(bitmap, area, m_type != TypeRGB);
}

QImage BitmapDisplay::copyChannel8(const Bitmap& bitmap, const QRect& area, int channel)
{
    int places[4];
    // The byte offset of each component within a pixel depends on the bitmap's type, so it is
    // asked for, not assumed. With 4 bytes a pixel, an offset of 2 and an area at x = 10, the
    // first sample is byte 42 of the row. Gamma is not applied to single channels.
    GetComponentIndex(bitmap.bitmap(), &places[0], &places[1], &places[2], &places[3]);
    const int step = bitmap.bytesPerPixel();
    QImage image(area.size(), QImage::Format_Grayscale8);
    if (image.isNull())
        return image;
    for (int y = 0; y < area.height(); ++y) {
        const unsigned char* const from =
            bitmap.scanline(unsigned(area.y() + y)) + ptrdiff_t(area.x()) * step + places[channel];
        unsigned char* const to = image.scanLine(y);
        for (int x = 0; x < area.width(); ++x)
            to[x] = from[x * step];
    }
    return image;
}

QImage BitmapDisplay::copyRGBA8(const Bitmap& bitmap, const QRect& area, bool withAlpha) const
{
    QImage image = bitmap.toQImage(area);
    // The cast needs rows of 32-bit pixels. Gamma changes the colours and leaves alpha as it is.
    for (int y = 0; m_useGamma && y < image.height(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(image.scanLine(y));
        std::transform(row, row + image.width(), row, [this](QRgb colour) { return corrected(colour); });
    }
    return withAlpha ? image : image.convertToFormat(QImage::Format_RGB32);
}

QVector<QRgb> BitmapDisplay::correctedTable(const QImage& image) const
{
    QVector<QRgb> table = image.colorTable();
    table.resize(256);  // any index may occur
    std::transform(table.begin(), table.end(), table.begin(),
                   [this](QRgb colour) { return corrected(colour); });
    return table;
}

QImage BitmapDisplay::copyGreyOrColor8(const Bitmap& bitmap, const QRect& area) const
{
    QImage image = bitmap.toQImage(area);
    QVector<QRgb> table = correctedTable(image);
    const int transparent = bitmap.transparentIndex();
    // The index may be negative or beyond the table, hence the range check. The mask clears only
    // the alpha, so the entry becomes transparent but keeps its colour.
    if (m_useTransparentIndex && transparent >= 0 && transparent < 256)
        table[transparent] &= RGB_MASK;
    image.setColorTable(table);
    return image;
}

QImage BitmapDisplay::copyColor8a(const Bitmap& bitmap, const QRect& area) const
{
    QImage image = bitmap.toQImage(area);
    QVector<QRgb> table = correctedTable(image);
    // The alpha plane follows three planes of 256 bytes, so the alpha of index 5 is byte 773 of
    // the map. It replaces whatever alpha the table had, and the transparent index plays no part
    // here.
    const unsigned char* const alphas = bitmap.tvkColorMap() + 3 * 256;
    for (int i = 0; i < 256; ++i)
        table[i] = (table[i] & RGB_MASK) | QRgb(alphas[i]) << 24;
    image.setColorTable(table);
    return image.convertToFormat(QImage::Format_ARGB32);
}

QImage BitmapDisplay::qScale(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                             int scaledHeight) const
{
    return wholeImage(
        *this, scalePart(bitmap, {x, y, width, height}, {scaledWidth, scaledHeight}, canBeSmooth(bitmap)));
}

QImage BitmapDisplay::qCopy2(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                             int scaledHeight) const
{
    return wholeImage(*this, copyScale(bitmap, x, y, width, height, scaledWidth, scaledHeight));
}

QImage BitmapDisplay::qScale2(const Bitmap& bitmap, int x, int y, int width, int height, int outputWidth,
                              int outputHeight) const
{
    return wholeImage(
        *this, scaleRect(bitmap, {x, y, width, height}, {outputWidth, outputHeight}, canBeSmooth(bitmap)));
}

Bitmap BitmapDisplay::smoothScale(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                                  int scaledHeight)
{
    // Smooth for one-bit pictures too, unlike qScale, which asks canBeSmooth.
    return scalePart(bitmap, {x, y, width, height}, {scaledWidth, scaledHeight}, true);
}

Bitmap BitmapDisplay::copyScale(const Bitmap& bitmap, int x, int y, int width, int height, int scaledWidth,
                                int scaledHeight)
{
    return scalePart(bitmap, {x, y, width, height}, {scaledWidth, scaledHeight}, false);
}

Bitmap BitmapDisplay::smoothScale2(const Bitmap& bitmap, int x, int y, int width, int height, int outputWidth,
                                   int outputHeight)
{
    return scaleRect(bitmap, {x, y, width, height}, {outputWidth, outputHeight}, true);
}
