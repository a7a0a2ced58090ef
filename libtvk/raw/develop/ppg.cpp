// Demosaicing by patterned pixel grouping: green along the smoother axis, then red and blue by their
// differences from green.
#include "libtvk/raw/raw.h"

namespace {

// Fills in the two colours that each cell of the mosaic did not measure. border_interpolate
// handles the edges, fillGreen then gives the inner pixels green and their own colour, and
// fillRedAndBlue derives the rest from differences to that green. The column arithmetic relies on
// a pattern that has_bayer_pattern accepts, with green in every other cell of a row.
const int green = 1;

struct Guess {
    int value, roughness;
};

Guess greenAlong(const uint16_t* cell, ptrdiff_t step)
{
    const int before = cell[-step], behind = cell[step];
    // The mean of the two greens, corrected by the bend of the cell's own colour. Greens 100 and
    // 110 around a 200, with 180 two steps away on both sides, give 115, which is limited to 110.
    const int value = (2 * (before + *cell + behind) - cell[-2 * step] - cell[2 * step]) >> 2;
    const int near = abs(cell[-2 * step] - *cell) + abs(cell[2 * step] - *cell) + abs(before - behind);
    const int far = abs(cell[3 * step] - behind) + abs(cell[-3 * step] - before);
    return {std::clamp(value, std::min(before, behind), std::max(before, behind)), 3 * near + 2 * far};
}

// Estimates the colour from the two neighbours that measured it. The value is doubled.
Guess colourAlong(const RawPixel* pixel, ptrdiff_t step, int colour)
{
    // Red 50 and 70 over green 40 and 60, with an own green of 55, give 130, which stands for 65.
    const RawPixel &before = pixel[-step], &behind = pixel[step];
    const int own = (*pixel)[green];
    return {before[colour] + behind[colour] + 2 * own - before[green] - behind[green],
            abs(before[colour] - behind[colour]) + abs(before[green] - own) + abs(behind[green] - own)};
}

void fillGreen(RAW& raw, int row)
{
    const uint16_t* const cells = raw.mosaic_row(row);
    RawPixel* const pixels = raw.image_row(row);
    const int firstGreen = raw.pattern_color(row, 3) == green ? 3 : 4,
              colour = raw.pattern_color(row, firstGreen + 1);
    for (int col = firstGreen; col < raw.width - 3; col += 2)
        pixels[col] = {0, cells[col], 0, 0};
    // The columns between the greens: 4 if those start at 3, otherwise 3. Three cells are needed
    // on either side.
    for (int col = 7 - firstGreen; col < raw.width - 3; col += 2) {
        const Guess across = greenAlong(cells + col, 1), down = greenAlong(cells + col, raw.mosaic_step);
        pixels[col] = {0, uint16_t(across.roughness > down.roughness ? down.value : across.value), 0, 0};
        pixels[col][colour] = cells[col];
    }
}

void fillRedAndBlue(RAW& raw, int row)
{
    RawPixel* const pixels = raw.image_row(row);
    const int firstGreen = raw.pattern_color(row, 1) == green ? 1 : 2;
    // Red is 0 and blue is 2, so 2 minus one gives the other.
    const int inRow = raw.pattern_color(row, firstGreen + 1), other = 2 - inRow;
    for (int col = firstGreen; col < raw.width - 1; col += 2) {
        pixels[col][inRow] = clip16(colourAlong(pixels + col, 1, inRow).value >> 1);
        pixels[col][other] = clip16(colourAlong(pixels + col, raw.width, other).value >> 1);
    }
    for (int col = 3 - firstGreen; col < raw.width - 1; col += 2) {
        const Guess falling = colourAlong(pixels + col, raw.width + 1, other);
        const Guess rising = colourAlong(pixels + col, raw.width - 1, other);
        // The smoother diagonal is taken twice, or each once if they are equally rough. Both
        // values are doubled, so the sum is divided by four.
        const int first = falling.roughness > rising.roughness ? rising.value : falling.value;
        const int second = falling.roughness < rising.roughness ? falling.value : rising.value;
        pixels[col][other] = clip16((first + second) >> 2);
    }
}

}  // namespace

// Green as a chequerboard; red and blue in rows of their own.
bool RAW::has_bayer_pattern() const
{
    // A byte of four two-bit colours repeats: 0x16 reads 2, 1, 1, 0 from its low end.
    return cfa_pattern == 0x16161616 || cfa_pattern == 0x61616161 || cfa_pattern == 0x49494949 ||
           cfa_pattern == 0x94949494;
}

void RAW::ppg_interpolate()
{
    border_interpolate(3);
    share_rows(3, height - 3, [&](int row) { fillGreen(*this, row); });
    // Needs green in the neighbouring rows, so it cannot be merged with the loop before.
    share_rows(1, height - 1, [&](int row) { fillRedAndBlue(*this, row); });
}
