// Before demosaicing: a picture of half the size needs none, as 2 x 2 cells make a pixel.
#include "libtvk/raw/raw.h"

namespace {

bool hasSecondGreen(const RAW& raw)
{
    return raw.cfa_pattern > 1000 && raw.cfa_pattern & raw.cfa_pattern >> 1 & 0x55555555;
}

// At an odd edge the missing cells are taken from two places before.
void gatherRow(RAW& raw, int row)
{
    RawPixel* const pixels = raw.image_row(row);
    std::fill_n(pixels, raw.image_width, RawPixel());
    const int period = 48;  // a multiple of every pattern's horizontal period
    for (const int wanted : {2 * row, 2 * row + 1}) {
        const int y = wanted < raw.height ? wanted : std::max(wanted - 2, 0);
        const uint16_t* const cells = raw.mosaic_row(y);
        int colours[period];
        for (int x = 0; x < period; ++x)
            colours[x] = raw.fcol(y, x);
        for (int start = 0; start + 1 < raw.width; start += period) {
            RawPixel* const part = pixels + start / 2;
            for (int x = 0, end = std::min(period, raw.width - start) - 1; x < end; x += 2) {
                part[x / 2][colours[x]] = cells[start + x];
                part[x / 2][colours[x + 1]] = cells[start + x + 1];
            }
        }
        if (raw.width & 1)
            for (int x = std::max(raw.width - 2, 0); x < raw.width; ++x)
                pixels[raw.width / 2][raw.fcol(y, x)] = cells[x];
    }
}

// One pixel in 3 x 3 is made of four green cells. It takes red and blue from its neighbours in the row.
void fillGreenBlocks(RAW& raw)
{
    const auto isGreenBlock = [&](int row, int col) {
        for (int i = 0; i < 4; ++i)
            if (raw.fcol(2 * row + i / 2, 2 * col + i % 2) != 1)
                return false;
        return true;
    };
    for (int place = 0; place < 9 && raw.image_width > 1; ++place) {
        if (!isGreenBlock(place / 3, place % 3))
            continue;
        for (int row = place / 3; row < raw.image_height; row += 3) {
            RawPixel* const pixels = raw.image_row(row);
            for (int col = place % 3; col < raw.image_width; col += 3) {
                const int left = col > 0 ? col - 1 : 1, right = col + 1 < raw.image_width ? col + 1 : left;
                for (const int c : {0, 2})
                    pixels[col][c] = uint16_t((pixels[left][c] + pixels[right][c]) >> 1);
            }
        }
    }
}

}  // namespace

void RAW::pre_interpolate()
{
    if (!mosaic)
        return;
    if (colors == 3 && hasSecondGreen(*this)) {
        average_greens = four_color_mode != half_resolution;
        if (four_color_mode || half_resolution)
            colors = 4;
        else
            cfa_pattern &= ~((cfa_pattern & 0x55555555) << 1);  // colour 3 becomes 1
    }
    shrink = half_resolution;
    allocate_image((height + shrink) >> shrink, (width + shrink) >> shrink);
    if (!half_resolution)
        return;
    share_rows(0, image_height, [&](int row) { gatherRow(*this, row); });
    if (cfa_pattern == xtransPattern)
        fillGreenBlocks(*this);
    height = image_height;
    width = image_width;
    cfa_pattern = 0;
}
