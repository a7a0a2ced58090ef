/*
 * Unpacks deflated data into a single block of memory and runs the caller's loader on it as if it
 * were a file.
 */
#include "libtvk/formats-special/games/inflated.h"

#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-special/shared/raster.h"

short readInflated(_tvk_iostream_* stream, _ld_fileio* context, int64_t offset, int64_t size,
                   const tvkLoadFunction& read)
{
    const int64_t bestCompression = 1032;  // the highest ratio that deflate can reach
    // The declared size alone does not decide the allocation: 100 bytes of input get at most
    // 103200. If that is less than declared, the result counts as cut.
    const int64_t room = std::min({size, stream->Size * bestCompression, tvkMemoryLimit});
    const PixelBlock block(tvkPixelsAllock(std::max<int64_t>(room, 1)));
    if (!block)
        return tvkNoMemory;
    seekTo(stream, offset);
    ByteReader packed(stream);
    ByteSink unpacked(block.get(), size_t(room));
    const bool isWhole = unpacked.inflate(packed) && room == size;
    if (unpacked.used() == 0)
        return tvkNotRecognised;
    const MemoryStream file(unpacked.data(), unpacked.used());
    return file ? unlessCut(read(file, context), !isWhole) : short(tvkNoMemory);
}
