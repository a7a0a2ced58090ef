/*
 * Repeats a picture from the top left corner until it covers the given width and height, or cuts
 * it if they are smaller. The top rows are completed first, and the rows below are copies of them.
 */
#include <algorithm>
#include <cstring>

#include "libtvk/api/compose.h"
#include "libtvk/core/bitmap/pixelsize.h"
#include "libtvk/ops/frame/frame.h"

short tvkImageTiling(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, int mirror)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    TVK_BITMAP result;
    if (!tvkAllockLike(&result, from, width, height))
        return tvkNoMemory;
    const int oldWidth = from->Width, oldHeight = from->Height;
    const size_t size = from->BytePerPixel, length = size_t(width) * size;
    for (int y = 0; y < std::min(height, oldHeight); ++y) {
        const unsigned char* const source = tvkRow(from, tvkSeenRow(*from, y));
        unsigned char* const row = tvkRow(&result, tvkSeenRow(result, y));
        size_t done = size_t(std::min(width, oldWidth)) * size;
        memcpy(row, source, done);
        if (mirror)
            tvkWithPixelSize(int(size), [&](auto bytes) {
                // Only the second copy is mirrored; the doubling below then repeats the pair.
                for (int x = oldWidth; x < std::min(width, 2 * oldWidth); ++x, done += size)
                    memcpy(row + done, source + size_t(2 * oldWidth - 1 - x) * bytes, bytes);
            });
        // Each pass doubles the finished part: 3 pixels of 10 become 6, and the last pass copies
        // only the missing 4.
        for (; done < length; done *= 2)
            memcpy(row + done, row, std::min(done, length - done));
    }
    // The row oldHeight higher is complete by now, even if it is a copy itself.
    for (int y = oldHeight; y < height; ++y)
        memcpy(tvkRow(&result, tvkSeenRow(result, y)), tvkRow(&result, tvkSeenRow(result, y - oldHeight)),
               length);
    tvkHandOver(from, to, result);
    return tvkOk;
}
