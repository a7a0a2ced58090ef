#include "libtvk/core/bitmap/opaque.h"

#include <cstring>

#include "libtvk/api/pixeltype.h"

bool tvkIsOpaque(const TVK_BITMAP& bitmap)
{
    const uint32_t alpha = bitmap.Type & (tvkTypeRgba | tvkTypeBgra) ? 0xFF000000 : 0xFF;
    for (int y = 0; y < bitmap.Height; ++y) {
        const uint8_t* const row = tvkRow(&bitmap, y);
        uint32_t all = alpha;
        for (int x = 0; x < bitmap.Width; ++x) {
            uint32_t pixel;
            memcpy(&pixel, row + 4 * ptrdiff_t(x), sizeof pixel);
            all &= pixel;
        }
        if (all != alpha)
            return false;
    }
    return true;
}
