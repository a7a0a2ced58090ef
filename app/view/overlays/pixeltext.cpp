/*
 * Builds the text for one pixel. True-colour pixels give their components directly, while others
 * give an index and, where there is a palette, the colour it stands for. The position is not
 * checked, so it must lie inside the picture.
 */
#include "app/view/overlays/pixeltext.h"

#include "app/core/bridge/bitmap.h"

namespace {

QString describeColour(const QByteArray& components)
{
    QStringList numbers;
    // Without the cast, a component above 127 could appear as a negative number. The bytes 255,
    // 128, 0 give "255,128,0" and "ff8000".
    for (const char component : components)
        numbers += QString::number(uint8_t(component));
    return QString("\n  RGB (%1)\n  HTML (#%2)").arg(numbers.join(','), QString(components.toHex()));
}

}  // namespace

QString describePixel(const Bitmap& picture, int x, int y)
{
    const unsigned char* const row = picture.scanline(unsigned(y));
    QByteArray components;
    if (picture.type() & tvkTrueColourTypes) {
        int places[4] = {0, 1, 2, 3};
        // CMYK keeps the order 0 to 3; other types ask for theirs. A component with a negative
        // place is skipped.
        if (picture.type() != tvkTypeCmyk)
            GetComponentIndex(picture.bitmap(), &places[0], &places[1], &places[2], &places[3]);
        for (const int place : places) {
            if (place >= 0)
                components += char(row[ptrdiff_t(x) * picture.bytesPerPixel() + place]);
        }
        return describeColour(components);
    }

    const int index = picture.type() == tvkTypeBit ? tvkGetBitAtBuffer(row, x) : row[x];
    const QString text = QString("\n  INDEX (%1)").arg(index);
    // Without a palette the index itself is shown in hexadecimal, so 200 gives c8.
    if (picture.type() == tvkTypeBit || !picture.tvkColorMap())
        return text + QString("\n  HTML (#%1)").arg(index, 0, 16);
    for (int plane = 0; plane < 3; ++plane)
        components += char(picture.tvkColorMap()[plane * 256 + index]);
    return text + describeColour(components);
}
