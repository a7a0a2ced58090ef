/*
 * Lets a reader load the whole picture into an inner context, turns it into true colour, and
 * delivers it to the outer context row by row, blended with white. The inner picture stays in
 * memory until the last row is out.
 */
#include "libtvk/formats-outside/shared/onwhite.h"

#include "libtvk/api/pixeltype.h"
#include "libtvk/core/rows/innerload.h"

namespace {

void putOnWhite(const TVK_BITMAP& picture, int y, uint8_t* to)
{
    int places[3], alphaPlace;
    GetComponentIndex(&picture, &places[0], &places[1], &places[2], &alphaPlace);
    const uint8_t* pixel = tvkRow(&picture, y);
    for (int x = 0; x < picture.Width; ++x, pixel += alphaPlace < 0 ? 3 : 4) {
        const int alpha = alphaPlace < 0 ? 255 : pixel[alphaPlace];
        // Adding 127 rounds to the nearest value: 100 with alpha 128 gives (12800 + 32385 + 127) /
        // 255 = 177.
        for (const int place : places)
            *to++ = uint8_t((pixel[place] * alpha + 255 * (255 - alpha) + 127) / 255);
    }
}

}  // namespace

short tvkLoadOnWhite(_ld_fileio* context, _ld_info* info, const std::function<short(_ld_fileio*)>& read)
{
    InnerLoad inner(context->Stream);
    if (const short result = inner.run(read))
        return result;
    // putOnWhite() relies on this, as it steps by 3 or 4 bytes per pixel.
    if (const short failure = tvkMakeTrueColour(&inner.picture))
        return failure;

    info->Width = inner.picture.Width;
    info->Height = inner.picture.Height;
    info->BitsPerPlane = 24;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    for (int y = 0; y < info->Height; ++y) {
        putOnWhite(inner.picture, y, info->Buffer);
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}
