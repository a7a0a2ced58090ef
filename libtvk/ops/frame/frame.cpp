#include "libtvk/ops/frame/frame.h"

#include <cstring>

#include "libtvk/core/module.h"

short tvkClip(const TVK_BITMAP* bitmap, const int rect[4], Area* area)
{
    int clipped[4];
    const short result = tvkGetClippingRect(bitmap, rect, clipped);
    *area = {clipped[0], clipped[1], clipped[2], clipped[3]};
    return result;
}

int tvkSeenRow(const TVK_BITMAP& picture, int y)
{
    return picture.Origin & OriginBottom ? picture.Height - 1 - y : y;
}

short tvkStartResult(const TVK_BITMAP* from, int type, int width, int height, TVK_BITMAP* result)
{
    if (!tvkAllockRaw(result, type, from->Pack, width, height))
        return tvkNoMemory;
    tvkClearPadding(result);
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
    result->TransparentIndex = -1;
    return tvkOk;
}

// Components of 10 and 12 bits lie in the low bits of their word.
short tvkCutToBytes(TVK_BITMAP* from, TVK_BITMAP* to)
{
    const int bits = from->BitsPerComponent, shift = bits == 10 ? 2 : bits == 12 ? 4 : 8;
    return tvkBuild(from, to, from->Type, from->Width, from->Height, [&](TVK_BITMAP& result) {
        const int components = from->Width * result.BytePerPixel;
        for (int y = 0; y < from->Height; ++y) {
            const unsigned char* const words = tvkRow(from, y);
            unsigned char* const bytes = tvkRow(&result, y);
            for (int i = 0; i < components; ++i) {
                uint16_t word;
                memcpy(&word, words + 2 * i, sizeof word);
                bytes[i] = (unsigned char)(word >> shift);
            }
        }
    });
}
