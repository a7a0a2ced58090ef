/*
 * Turns the pixels that the row pipeline has left in the bitmap into the final picture.
 * tvkFinishPixels branches on the bitmap's type: colours are converted to RGB first and have their
 * alpha settled afterwards, while one-bit and grey pixels count as levels without a palette and as
 * indexes with one. tvkTurnColumns is a separate step, which ExitReadBlock runs on the finished
 * pixels.
 */
#include "libtvk/core/rows/finishrows.h"

#include <algorithm>

#include "libtvk/api/geometry.h"
#include "libtvk/core/bitmap/colourmodels.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/rows/palettes.h"

namespace {

template <class Change>
void changeBytes(TVK_BITMAP* bitmap, const Change& change)
{
    // Padding bytes stay as they are, but the spare bits in the last byte of a one-bit row are
    // changed too: 10 pixels use 2 bytes.
    const int used = bitmap->Type == tvkTypeBit ? (bitmap->Width + 7) / 8 : bitmap->Width;
    for (int y = 0; y < bitmap->Height; ++y) {
        unsigned char* const row = tvkRow(bitmap, y);
        std::transform(row, row + used, row, change);
    }
}

void invertBits(TVK_BITMAP* bitmap)
{
    changeBytes(bitmap, [](unsigned char byte) { return (unsigned char)~byte; });
}

// The map keeps its components in separate runs of 256 bytes, so one colour is spread over three
// places.
bool isColour(const unsigned char* map, int index, int level)
{
    return map[index] == level && map[256 + index] == level && map[512 + index] == level;
}

// Expands to one byte per pixel, for one-bit pictures whose two colours are not black and white.
bool widenBits(TVK_BITMAP* bitmap)
{
    TVK_BITMAP wide;
    if (!tvkAllockRaw(&wide, tvkTypeGrey, bitmap->Pack, bitmap->Width, bitmap->Height))
        return false;
    for (int y = 0; y < wide.Height; ++y)
        for (int x = 0; x < wide.Width; ++x)
            tvkRow(&wide, y)[x] = (unsigned char)tvkGetBitAtBuffer(tvkRow(bitmap, y), x);
    wide.TransparentIndex = bitmap->TransparentIndex;
    // The old pixels are freed only once the copy is complete; when the allocation fails, the
    // caller still has its picture.
    tvkFree(bitmap);
    *bitmap = wide;
    return true;
}

// Levels of fewer than 8 bits are spread over all 256.
void finishLevels(TVK_BITMAP* bitmap, int depth, bool inverted)
{
    if (bitmap->Type == tvkTypeBit) {
        if (inverted)
            invertBits(bitmap);
        return;
    }
    if (depth == 8 && !inverted)
        return;
    const int highest = (1 << depth) - 1;
    unsigned char levels[256];
    for (int i = 0; i < 256; ++i) {
        // With a depth of 4, level 5 becomes 5 * 255 / 15 = 85, or 170 when inverted. Larger
        // values than the depth allows count as the highest level.
        const int level = std::min(i, highest) * 255 / highest;
        levels[i] = (unsigned char)(inverted ? 255 - level : level);
    }
    changeBytes(bitmap, [&](unsigned char level) { return levels[level]; });
    // The transparent index names a level, so it has to go through the same table as the pixels.
    if (bitmap->TransparentIndex >= 0)
        bitmap->TransparentIndex = levels[bitmap->TransparentIndex & 255];
}

short finishIndexes(TVK_BITMAP* bitmap, int count, const unsigned char* map)
{
    if (bitmap->Type == tvkTypeBit) {
        // A picture stays at one bit only if its palette is opaque black and white and no index is
        // transparent. Black first needs no change, white first needs inverted bits; all else is
        // widened to bytes to get a colour map.
        const bool plain = !map[tvkColorMapHasAlpha] && bitmap->TransparentIndex < 0;
        if (plain && isColour(map, 0, 0) && isColour(map, 1, 255))
            return tvkOk;
        if (plain && isColour(map, 0, 255) && isColour(map, 1, 0)) {
            invertBits(bitmap);
            return tvkOk;
        }
        if (!widenBits(bitmap))
            return tvkNoMemory;
    }
    bitmap->ColorMap = static_cast<unsigned char*>(tvkColorMapAllock(tvkTypePalette));
    if (!bitmap->ColorMap)
        return tvkNoMemory;
    memcpy(bitmap->ColorMap, map, tvkColorMapSize);
    bitmap->Type = tvkTypePalette;
    bitmap->ColorUsed = int16_t(count);
    return tvkOk;
}

bool usesAlpha(const TVK_BITMAP* bitmap)
{
    for (int y = 0; y < bitmap->Height; ++y) {
        const unsigned char* const row = tvkRow(bitmap, y);
        for (int x = 0; x < bitmap->Width; ++x)
            if (row[4 * x + 3])
                return true;
    }
    return false;
}

void makeOpaque(TVK_BITMAP* bitmap)
{
    for (int y = 0; y < bitmap->Height; ++y)
        for (int x = 0; x < bitmap->Width; ++x)
            tvkRow(bitmap, y)[4 * x + 3] = 255;
}

void finishCmyk(const _ld_fileio* context, bool inverted)
{
    const TVK_LOAD_PARAMS& params = context->Params;
    const bool managed = params.IccFlags & tvkIccCmykToRgb && !(context->PictureFlags & tvkPicturePreview);
    tvkCmykToRgb(context->Bitmap, inverted, managed ? context->Metadata : nullptr,
                 managed && params.IccDefaultCmyk ? params.IccDefaultCmykProfile : nullptr, params.IccIntent);
}

void finishColours(const _ld_fileio* context, uint32_t flags)
{
    TVK_BITMAP* const bitmap = context->Bitmap;
    if (bitmap->Type == tvkTypeCmyk)
        finishCmyk(context, flags & FlagInvertedCmyk);
    else if (flags & (FlagLabPhotoshop | FlagLabTiff))
        tvkLabToRgb(bitmap, flags & FlagLabTiff);
    if (bitmap->Type != tvkTypeRgba)
        return;
    // Alpha that is 0 everywhere counts as unused. Kept as it is, it would make the whole picture
    // invisible.
    if (flags & FlagAlphaIfUsed && !usesAlpha(bitmap))
        makeOpaque(bitmap);
    if (context->Params.Flags & tvkLoadWithoutAlpha)
        tvkDropAlpha(bitmap);
}

}  // namespace

short tvkFinishPixels(_ld_fileio* context, const _ld_info& info, int paletteKind, int paletteBits,
                      const unsigned char* palette)
{
    TVK_BITMAP* const bitmap = context->Bitmap;
    if (!(bitmap->Type & (tvkTypeBit | tvkTypeGrey))) {
        finishColours(context, info.Flags);
        return tvkOk;
    }
    // The cap keeps 1 << depth at 256 colours or fewer, which is as many as the map has room for.
    const int depth = std::min(info.NumberOfPlanes * info.BitsPerPlane, 8);
    if (!palette) {
        finishLevels(bitmap, depth, paletteKind & PaletteInvertBits);
        return tvkOk;
    }
    unsigned char map[tvkColorMapSize] = {};
    tvkReadPalette(paletteKind, paletteBits, palette, 1 << depth, map);
    return finishIndexes(bitmap, 1 << depth, map);
}

// The two mirror flags apply after the transposition.
short tvkTurnColumns(TVK_BITMAP* bitmap, int origin)
{
    const bool right = origin & OriginRight, bottom = origin & OriginBottom;
    if (const short failure = tvkRotate(bitmap, nullptr, bottom ? -90 : 90, nullptr, nullptr, nullptr))
        return failure;
    // A quarter turn differs from a transposition by one flip. Exactly one mirror flag cancels
    // that flip, so the turn is enough; with none or both of them it has to follow.
    return right == bottom ? tvkFlipHorizontal(bitmap, nullptr, nullptr) : short(tvkOk);
}
