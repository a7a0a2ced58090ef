// The frames that operations are built on, each with a small operation that shows it.
#include "libtvk/ops/frame/frame.h"

#include <cstring>

#include "libtvk/ops/frame/pixels.h"
#include "tests/operations/cases.h"

namespace {

short invert(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkChange(from, to, rect, Pixels::Bytes, [](TVK_BITMAP& picture, const Area& area) {
        eachPixel(picture, area, [](unsigned char& red, unsigned char& green, unsigned char& blue) {
            // The sum has to be taken before the first assignment, because the three names refer
            // to the picture's own bytes. The colour 30, 60, 90 gives 255 - 60 = 195.
            const int sum = red + green + blue;
            red = green = blue = (unsigned char)(255 - sum / 3);
        });
    });
}

short shift(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return tvkRedraw(
        from, to, rect, Pixels::Bytes, [](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
            // Each row comes from the one above it, which may lie outside the area, and row 0
            // repeats itself. This needs a source apart from the result: in place, row 0 would be
            // copied all the way down.
            const int size = source.BytePerPixel;
            for (int y = area.y; y < area.y + area.height; ++y)
                memcpy(tvkRow(&result, y) + area.x * size,
                       tvkRow(&source, y == 0 ? 0 : y - 1) + area.x * size, size_t(area.width * size));
        });
}

// Reading the row above is why the second operation is not Pointwise.
const OperationRows rows({
    {"change", invert, TakesRectangle | Pointwise, tvkTypeBit},
    {"redraw", shift, TakesRectangle, tvkTypeBit},
});

}  // namespace
