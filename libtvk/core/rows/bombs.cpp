/*
 * Compares the memory a picture would need with the size of its file. The wish to refuse bombs
 * travels as one bit in the load's flags, which the wrapper from refusingBombs sets before the
 * reader starts.
 */
#include "libtvk/core/rows/bombs.h"

#include <algorithm>

namespace {

// An internal bit in the load's own copy of the flags; callers never set it.
const uint32_t refusesBombs = 0x80000000;

}  // namespace

bool tvkIsBomb(const _ld_info& picture, int64_t fileSize)
{
    const int64_t harmless = 64 << 20, bestCompression = 10000;
    const int depth = picture.BitsPerPlane * std::max(picture.NumberOfPlanes, picture.ComponentsPerPixel);
    const int64_t bitmap =
        int64_t(picture.Width) * picture.Height * (depth == 1 ? 1 : std::max(depth, 8)) / 8;
    const int64_t size = std::max(bitmap, int64_t(tvkStoredRowBytes(picture)) * tvkStoredRowCount(picture));
    // Both conditions must hold: a picture of 200 MiB, or 209715200 bytes, is a bomb when its file
    // has fewer than 20971 bytes.
    return size > harmless && size / bestCompression > fileSize;
}

short tvkCheckForBomb(_ld_fileio* context, const _ld_info& picture, int64_t fileSize)
{
    if (!tvkIsBomb(picture, fileSize))
        return tvkOk;
    tvkSetText(context->ErrorText, "The file is too small for its picture");
    return tvkNotRecognised;
}

void tvkRefuseBombs(_ld_fileio* context)
{
    context->Params.Flags |= refusesBombs;
}

bool tvkRefusesBombs(const _ld_fileio* context)
{
    return context->Params.Flags & refusesBombs;
}

tvkLoadFunction refusingBombs(short (*load)(_tvk_iostream_*, _ld_fileio*))
{
    return [load](_tvk_iostream_* stream, _ld_fileio* context) {
        tvkRefuseBombs(context);
        return load(stream, context);
    };
}
