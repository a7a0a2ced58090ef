#include <algorithm>
#include <cmath>

#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/pixels.h"

namespace {

struct Table {
    unsigned char at[256];
};

Table gammaTable(double gamma)
{
    Table table;
    for (int i = 0; i < 256; ++i)
        table.at[i] = (unsigned char)std::floor(std::pow(i / 255.0, 1 / gamma) * 255 + 0.5);
    return table;
}

// The same change for grey pictures with other levels than 0 to 255.
Table forLevels(const Table& table, int levels)
{
    Table scaled = {};
    for (int i = 0; i < levels; ++i)
        scaled.at[i] = (unsigned char)((levels - 1) * table.at[i * 255 / (levels - 1)] / 255);
    return scaled;
}

}  // namespace

short tvkGamma(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], double gamma)
{
    if (from->Type == tvkTypeBit)
        return tvkNeverSuitable;
    Table table = gammaTable(gamma);
    if (from->Type == tvkTypeGrey && from->ColorUsed < 256)
        table = forLevels(table, std::max(2, int(from->ColorUsed)));
    return tvkChange(from, to, rect, [&](TVK_BITMAP& picture, const Area& area) {
        if (picture.Type == tvkTypePalette) {
            for (int i = 0; i < 3 * 256; ++i)
                picture.ColorMap[i] = table.at[picture.ColorMap[i]];
            return;
        }
        eachPixel(picture, area, [&](unsigned char& red, unsigned char& green, unsigned char& blue) {
            red = table.at[red];
            if (&green == &red)
                return;
            green = table.at[green];
            blue = table.at[blue];
        });
    });
}
