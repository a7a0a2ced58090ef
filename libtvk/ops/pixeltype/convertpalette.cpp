// Conversion to a palette of 8 to 256 colours.
#include <algorithm>
#include <cstring>
#include <iterator>

#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/pixeltype/convert.h"
#include "libtvk/ops/pixeltype/convertlevels.h"

namespace {

// Levels of red, green and blue whose mixtures make a palette.
struct Cube {
    int colours, red, green, blue;
};

const Cube cubes[] = {{8, 2, 2, 2},   {16, 2, 4, 2},  {32, 4, 4, 2}, {64, 4, 4, 4},
                      {128, 8, 8, 4}, {216, 6, 6, 6}, {256, 8, 8, 4}};

// Blue runs fastest, then green, then red. ditherColours computes its indexes in the same order,
// so both must change together.
void fillColorMap(const Cube& cube, TVK_BITMAP& result)
{
    unsigned char* const map = result.ColorMap;
    int i = 0;
    for (int red = 0; red < cube.red; ++red)
        for (int green = 0; green < cube.green; ++green)
            for (int blue = 0; blue < cube.blue; ++blue, ++i) {
                // Spreads the levels evenly from 0 to 255: 6 levels give 0, 51, 102, 153, 204 and
                // 255. The map holds the reds first, then the greens from 256 and the blues from
                // 512.
                map[i] = (unsigned char)(red * 255 / (cube.red - 1));
                map[256 + i] = (unsigned char)(green * 255 / (cube.green - 1));
                map[512 + i] = (unsigned char)(blue * 255 / (cube.blue - 1));
            }
    result.ColorUsed = int16_t(i);
}

void ditherColours(const TVK_BITMAP& from, int colours, TVK_BITMAP& result)
{
    // The search stops before the last cube, so an unlisted count falls back to that one instead
    // of reading past the table.
    const Cube& cube = *std::find_if(std::begin(cubes), std::end(cubes) - 1,
                                     [&](const Cube& each) { return each.colours == colours; });
    fillColorMap(cube, result);
    const DitheredLevels reds(cube.red), greens(cube.green), blues(cube.blue);
    ColourRows rows(from);
    for (int y = 0; y < from.Height; ++y) {
        const Colour* const row = rows.row(y);
        uint8_t* const index = tvkRow(&result, y);
        for (int x = 0; x < from.Width; ++x) {
            const int red = reds.at(x, y, row[x].red), green = greens.at(x, y, row[x].green);
            // In the cube of 216, red 5, green 0 and blue 2 give (5 * 6 + 0) * 6 + 2 = 182.
            index[x] = uint8_t((red * cube.green + green) * cube.blue + blues.at(x, y, row[x].blue));
        }
    }
}

// Black and white keep the numbers 0 and 1.
void widenBits(const TVK_BITMAP& from, int colours, TVK_BITMAP& result)
{
    ByteRows bytes(from);
    for (int y = 0; y < from.Height; ++y)
        memcpy(tvkRow(&result, y), bytes.row(y), size_t(from.Width));
    // Only entry 1 is written, as white. Black at entry 0 relies on the map that tvkBuild
    // supplies.
    for (int plane = 0; plane < 3; ++plane)
        result.ColorMap[plane * 256 + 1] = 255;
    result.ColorUsed = int16_t(colours);
}

// A picture with few enough colours is left as it is, and grey stays grey. ColorUsed is raised only for a
// palette: for grey it would change the meaning of the levels.
short keepColours(TVK_BITMAP* from, TVK_BITMAP* to, int colours)
{
    if (const short stop = tvkCopy(from, to, nullptr))
        return stop;
    // Without a target the result is the source itself, so its own count is raised.
    if (from->Type == tvkTypePalette)
        (to ? to : from)->ColorUsed = int16_t(colours);
    return tvkOk;
}

}  // namespace

short tvkConvertToPalette(TVK_BITMAP* from, TVK_BITMAP* to, int colours, short dither)
{
    const bool isBit = from->Type == tvkTypeBit;
    // Ordered dithering goes on to the fixed cube even if the picture has few colours. One-bit
    // pictures are widened whatever the dither is.
    if (!isBit && dither != tvkDitherOrdered) {
        if (from->Type & (tvkTypeGrey | tvkTypePalette) && from->ColorUsed <= colours)
            return keepColours(from, to, colours);
        return tvkToColorsAdaptive(from, to, short(colours), dither == tvkDitherDiffusion);
    }
    return tvkBuild(from, to, tvkTypePalette, from->Width, from->Height, [&](TVK_BITMAP& result) {
        isBit ? widenBits(*from, colours, result) : ditherColours(*from, colours, result);
    });
}
