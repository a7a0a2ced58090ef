/*
 * Finds the nearest palette entry for all 128 cells of a block at once, judged at the cell
 * centres, when index meets a cell without an answer. A first pass bounds each colour's distance
 * to the block, and a second compares only the colours that can still win.
 */
#include "libtvk/ops/pixeltype/palettenearest.h"

#include <algorithm>
#include <climits>

namespace {

int distance(const Colour& colour, int red, int green, int blue)
{
    const int r = 2 * (colour.red - red), g = 3 * (colour.green - green), b = colour.blue - blue;
    return r * r + g * g + b * b;
}

}  // namespace

// A block is 4 x 8 x 4 cells, 32 levels of each channel.
void NearestColours::fillBlock(int red, int green, int blue)
{
    // Centres of the first cells: red 100 is in the block that starts at 96, whose centres run
    // from 100 to 124 in steps of 8.
    const int lowRed = (red & ~31) + 4, lowGreen = (green & ~31) + 2, lowBlue = (blue & ~31) + 4;
    const int highRed = lowRed + 24, highGreen = lowGreen + 28, highBlue = lowBlue + 24;

    // Only palette colours that could be nearest to some cell of the block are compared with every cell.
    int near[256], smallestFar = INT_MAX;
    for (int i = 0; i < m_count; ++i) {
        const Colour& colour = m_palette[i];
        near[i] = distance(colour, std::clamp<int>(colour.red, lowRed, highRed),
                           std::clamp<int>(colour.green, lowGreen, highGreen),
                           std::clamp<int>(colour.blue, lowBlue, highBlue));
        const int far = distance(colour, colour.red * 2 < lowRed + highRed ? highRed : lowRed,
                                 colour.green * 2 < lowGreen + highGreen ? highGreen : lowGreen,
                                 colour.blue * 2 < lowBlue + highBlue ? highBlue : lowBlue);
        // Some colour is within this distance of every cell, so one whose smallest distance is
        // larger cannot win anywhere.
        smallestFar = std::min(smallestFar, far);
    }
    int best[128];
    std::fill(best, best + 128, INT_MAX);
    for (int i = 0; i < m_count; ++i) {
        if (near[i] > smallestFar)
            continue;
        int* nearest = best;
        for (int r = lowRed; r <= highRed; r += 8)
            for (int g = lowGreen; g <= highGreen; g += 4)
                for (int b = lowBlue; b <= highBlue; b += 8, ++nearest) {
                    const int away = distance(m_palette[i], r, g, b);
                    // On a tie the lower palette index stays.
                    if (away >= *nearest)
                        continue;
                    *nearest = away;
                    m_found[size_t(tvkColourCell(r, g, b))] = uint16_t(i + 1);
                }
    }
}
