/*
 * Prepares result bitmaps for operations: clips the rectangle, allocates, and carries over the
 * data that is not pixels. An operation that redraws a part gets a full copy to draw on; one that
 * redraws everything gets a new bitmap with the colour map copied.
 */
#include "frame.h"

#include <cstring>

namespace {

// Writers hand out whole rows: what lies behind the last pixel must not be old memory.
void clearPadding(TVK_BITMAP* bitmap)
{
    // Rounding down includes a partly used last byte: with 10 one-bit pixels, clearing starts at
    // byte 1. So this must run before pixels are written.
    const int used = bitmap->Type == tvkTypeBit ? bitmap->Width / 8 : bitmap->Width * bitmap->BytePerPixel;
    if (used < bitmap->BytesPerLine)
        for (int y = 0; y < bitmap->Height; ++y)
            memset(tvkRow(bitmap, y) + used, 0, size_t(bitmap->BytesPerLine - used));
}

}  // namespace

short tvkClip(const TVK_BITMAP* bitmap, const int rect[4], Area* area)
{
    int clipped[4];
    const short result = tvkGetClippingRect(bitmap, rect, clipped);
    *area = {clipped[0], clipped[1], clipped[2], clipped[3]};
    return result;
}

short tvkStartResult(const TVK_BITMAP* from, int type, int width, int height, TVK_BITMAP* result)
{
    if (!tvkAllockRaw(result, type, from->Pack, width, height))
        return tvkNoMemory;
    clearPadding(result);
    tvkCopyExtendedData(result, from);
    return tvkOk;
}

short tvkStartRedraw(const TVK_BITMAP* from, const int rect[4], TVK_BITMAP* result)
{
    if (rect) {
        if (const short stop = tvkCopy(from, result, nullptr))
            return stop;
    } else {
        if (!tvkAllockEx(result, from->Type, from->Pack, from->Width, from->Height, from->BitsPerComponent))
            return tvkNoMemory;
        tvkCopyExtendedData(result, from);
        result->ColorUsed = from->ColorUsed;
        if (result->ColorMap && from->ColorMap)
            memcpy(result->ColorMap, from->ColorMap, tvkColorMapSize);
    }
    // Applies to the copy as well, so neither way keeps a transparent index.
    result->TransparentIndex = -1;
    return tvkOk;
}
