/*
 * Makes pictures from written numbers or a painted pattern and compares them in two ways.
 * difference() goes through colourAt(), which turns a pixel of any supported type into red, green,
 * blue and alpha, so pictures of different types can match. exactDifference() compares the stored
 * form: first a text of the properties, then the bytes or bits of the pixels. Pictures that cannot
 * be allocated or copied end the program, so a test does not go on with an empty one.
 */
#include "tests/support/picture.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

// Types are bit flags, tested against groups. One-bit pictures count as one byte here because
// their rows are written with a number for each pixel.
int bytesPerPixel(int type)
{
    return type & tvkThreeByteTypes ? 3 : type & tvkFourByteTypes ? 4 : 1;
}

// Puts a space before each number, also the first, which the messages built from it rely on.
std::string numbers(const unsigned char* bytes, int count)
{
    std::string text;
    for (int i = 0; i < count; ++i)
        text += " " + std::to_string(bytes[i]);
    return text;
}

// Everything but the pixels.
std::string description(const TVK_BITMAP& bitmap)
{
    // Serves both as the thing compared and as the failure message, so a property added here is
    // checked and reported at once.
    std::string text = "type " + std::to_string(bitmap.Type) + ", " + std::to_string(bitmap.Width) + " x " +
                       std::to_string(bitmap.Height) + ", " + std::to_string(bitmap.BitsPerComponent) +
                       " bits, " + std::to_string(bitmap.ColorUsed) + " colours, transparent " +
                       std::to_string(bitmap.TransparentIndex) + ", " + std::to_string(bitmap.Xdpi) + " x " +
                       std::to_string(bitmap.Ydpi) + " dpi, origin " + std::to_string(bitmap.Origin);
    text += bitmap.Comment ? std::string(", comment ") + bitmap.Comment : "";
    // Follows the order of the list: the same entries in another order count as a difference.
    for (const _tvk_metadatentry* entry = bitmap.Metadata; entry; entry = entry->Next)
        text += ", metadata " + std::to_string(entry->Type) + numbers(entry->Data, entry->Size);
    // Takes the whole map, including entries beyond ColorUsed.
    return text + (bitmap.ColorMap ? ", colour map" + numbers(bitmap.ColorMap, tvkColorMapSize) : "");
}

}  // namespace

Picture::Picture(int type, const Numbers& rows) : TVK_BITMAP()
{
    // The first row sets the width: six numbers make two RGB pixels. There must be at least one
    // row, and none may be longer than the first. Unlike tvkCopy, which returns zero on success,
    // tvkAllock returns nonzero.
    if (!tvkAllock(this, type, 4, int(rows[0].size()) / bytesPerPixel(type), int(rows.size())))
        abort();
    for (int y = 0; y < Height; ++y)
        for (int i = 0; i < int(rows[size_t(y)].size()); ++i) {
            const int value = rows[size_t(y)][size_t(i)];
            if (type == tvkTypeBit)
                tvkCleanAndSetBitAtBuffer(tvkRow(this, y), i, value);
            else
                tvkRow(this, y)[i] = (unsigned char)value;
        }
}

// Copies the contents, not the pointers, as both objects free their own. An empty picture gives an
// empty one.
Picture::Picture(const Picture& other) : TVK_BITMAP()
{
    if (other.Data && tvkCopy(&other, this, nullptr))
        abort();
}

Picture& Picture::colours(const Numbers& list)
{
    // The map holds 256 reds, then 256 greens, 256 blues and the alphas, so the green of colour 2
    // is byte 258.
    for (size_t i = 0; i < list.size(); ++i)
        for (size_t plane = 0; plane < list[i].size(); ++plane)
            ColorMap[plane * 256 + i] = (unsigned char)list[i][plane];
    // The first colour decides about alpha for the whole map, so the list must not be empty and
    // its colours should have the same number of values.
    ColorMap[tvkColorMapHasAlpha] = list[0].size() > 3;
    return used(int(list.size()));
}

Picture& Picture::used(int count)
{
    ColorUsed = int16_t(count);
    return *this;
}

Picture& Picture::transparent(int index)
{
    TransparentIndex = int16_t(index);
    return *this;
}

Colour colourAt(const TVK_BITMAP& bitmap, int x, int y)
{
    const unsigned char* const row = tvkRow(&bitmap, y);
    if (bitmap.Type == tvkTypeBit) {
        const int level = tvkGetBitAtBuffer(row, x) ? 255 : 0;
        return {level, level, level, 255};
    }
    if (bitmap.Type == tvkTypeGrey) {
        // Spreads the levels in use over 0 to 255: with 16 levels, 5 becomes 5 * 255 / 15 = 85.
        // ColorUsed must be at least 2.
        const int level = row[x] * 255 / (bitmap.ColorUsed - 1);
        return {level, level, level, row[x] == bitmap.TransparentIndex ? 0 : 255};
    }
    if (bitmap.Type == tvkTypePalette) {
        const unsigned char* const map = bitmap.ColorMap + row[x];
        // If the map has alphas, they take precedence and the transparent index is ignored.
        const int alpha = bitmap.ColorMap[tvkColorMapHasAlpha] ? map[768]
                          : row[x] == bitmap.TransparentIndex  ? 0
                                                               : 255;
        return {map[0], map[256], map[512], alpha};
    }
    if (bitmap.Type == tvkTypeCmyk) {
        const unsigned char* const ink = row + ptrdiff_t(x) * 4;
        // Ink takes light away, and black dims the other three. Cyan 51 with black 102 leaves 204
        // * 153 / 255 = 122 for red.
        const int light = 255 - ink[3];
        return {(255 - ink[0]) * light / 255, (255 - ink[1]) * light / 255, (255 - ink[2]) * light / 255,
                255};
    }
    // The place of each channel within a pixel; -1 stands for a type without alpha, which is read
    // as opaque.
    static const struct {
        int type, red, green, blue, alpha;
    } layouts[] = {{tvkTypeRgb, 0, 1, 2, -1}, {tvkTypeRgba, 0, 1, 2, 3}, {tvkTypeBgr, 2, 1, 0, -1},
                   {tvkTypeAbgr, 3, 2, 1, 0}, {tvkTypeBgra, 2, 1, 0, 3}, {tvkTypeArgb, 1, 2, 3, 0}};
    for (const auto& layout : layouts)
        if (layout.type == bitmap.Type) {
            const unsigned char* const pixel = row + ptrdiff_t(x) * bitmap.BytePerPixel;
            return {pixel[layout.red], pixel[layout.green], pixel[layout.blue],
                    layout.alpha < 0 ? 255 : pixel[layout.alpha]};
        }
    abort();
}

void paint(TVK_BITMAP* bitmap, int type, int width, int height, int colours)
{
    if (!tvkAllock(bitmap, type, 4, width, height))
        abort();
    bitmap->Xdpi = 300;
    bitmap->Ydpi = 300;
    if (type == tvkTypePalette) {
        bitmap->ColorUsed = int16_t(colours);
        // Needs at least two colours because of the division. Blue falls by one with each entry,
        // so no two of up to 256 colours are equal.
        for (int i = 0; i < colours; ++i) {
            bitmap->ColorMap[i] = (unsigned char)(i * 255 / (colours - 1));
            bitmap->ColorMap[256 + i] = (unsigned char)(i * 37);
            bitmap->ColorMap[512 + i] = (unsigned char)(255 - i);
        }
    }
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            unsigned char* const row = tvkRow(bitmap, y);
            // Blocks of 8 x 8 pixels whose block numbers add up to a multiple of three, which
            // gives diagonal bands with hard edges.
            const bool edge = (x / 8 + y / 8) % 3 == 0;
            // std::max avoids a division by zero in pictures one pixel wide or high. The last
            // value runs from 255 down to 56 and starts again, so a fourth channel used as alpha
            // is never fully transparent.
            const int values[4] = {x * 255 / std::max(width - 1, 1), y * 255 / std::max(height - 1, 1),
                                   edge ? 200 : 40, 255 - (x + y) * 3 % 200};
            if (type == tvkTypeBit)
                tvkCleanAndSetBitAtBuffer(row, x, edge || x == y);
            else if (bitmap->BytePerPixel == 1)
                row[x] = (unsigned char)((x * 5 + y * 3) % (type == tvkTypePalette ? colours : 256));
            else
                for (int c = 0; c < bitmap->BytePerPixel; ++c)
                    row[x * bitmap->BytePerPixel + c] = (unsigned char)values[c];
        }
}

void addBlock(TVK_BITMAP* bitmap, int type, const std::string& data)
{
    tvkMetadataSet(tvkMetadataGet(&bitmap->Metadata, type, true), data.data(), int(data.size()));
}

// The sizes are compared first, as the loops read both pictures within the bounds of one. The
// tolerance is inclusive: with 2, a channel of 102 passes for 100 and 103 does not.
std::string difference(const TVK_BITMAP& expected, const TVK_BITMAP& found, int tolerance)
{
    if (expected.Width != found.Width || expected.Height != found.Height)
        return "size " + std::to_string(found.Width) + " x " + std::to_string(found.Height);
    for (int y = 0; y < expected.Height; ++y)
        for (int x = 0; x < expected.Width; ++x) {
            const Colour a = colourAt(expected, x, y), b = colourAt(found, x, y);
            for (size_t c = 0; c < 4; ++c)
                if (std::abs(a[c] - b[c]) > tolerance)
                    return "channel " + std::to_string(c) + " at " + std::to_string(x) + ", " +
                           std::to_string(y) + ": " + std::to_string(b[c]) + " instead of " +
                           std::to_string(a[c]);
        }
    return {};
}

// A bit comes without a space in front, bytes with one, as in " 12 34 56".
std::string pixelText(const TVK_BITMAP& bitmap, int x, int y)
{
    const unsigned char* const row = tvkRow(&bitmap, y);
    if (bitmap.Type == tvkTypeBit)
        return std::to_string(tvkGetBitAtBuffer(row, x));
    return numbers(row + ptrdiff_t(x) * bitmap.BytePerPixel, bitmap.BytePerPixel);
}

// Equal descriptions imply equal type and size, so the loops may use the bounds of either picture.
// Padding at the end of rows is not compared.
std::string exactDifference(const TVK_BITMAP& expected, const TVK_BITMAP& found)
{
    if (description(expected) != description(found))
        return description(found) + "\ninstead of " + description(expected);
    for (int y = 0; y < expected.Height; ++y)
        for (int x = 0; x < expected.Width; ++x)
            if (pixelText(expected, x, y) != pixelText(found, x, y))
                return "pixel " + std::to_string(x) + ", " + std::to_string(y) + ":" +
                       pixelText(found, x, y) + " instead of" + pixelText(expected, x, y);
    return {};
}
