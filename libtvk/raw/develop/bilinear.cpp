// The simplest demosaicing: a missing colour is the mean of the neighbours that have it.
#include <vector>

#include "libtvk/raw/raw.h"

namespace {

RawPixel meanOfNeighbours(RAW& raw, int row, int col)
{
    uint32_t sums[4] = {}, counts[4] = {};
    for (int y = std::max(row - 1, 0); y <= std::min(row + 1, raw.height - 1); ++y) {
        for (int x = std::max(col - 1, 0); x <= std::min(col + 1, raw.width - 1); ++x) {
            const int colour = raw.fcol(y, x);
            sums[colour] += raw.mosaic_row(y)[x];
            ++counts[colour];
        }
    }
    RawPixel pixel = {};
    for (int c = 0; c < raw.colors; ++c)
        if (counts[c] > 0)
            pixel[c] = uint16_t(sums[c] / counts[c]);
    pixel[raw.fcol(row, col)] = raw.mosaic_row(row)[col];
    return pixel;
}

// How to interpolate one channel at one position of the pattern.
struct Recipe {
    struct Source {
        ptrdiff_t offset;
        int weight;
    };
    std::vector<Source> sources;
    int scale = 0;  // 256 divided by the sum of the weights
};

// Neighbours in the row and column count twice as much as diagonal ones.
Recipe recipeFor(const RAW& raw, int row, int col, int colour)
{
    if (raw.fcol(row, col) == colour)
        return {{{0, 1}}, 256};
    Recipe recipe;
    int total = 0;
    for (int y = -1; y <= 1; ++y) {
        for (int x = -1; x <= 1; ++x) {
            if (raw.fcol(row + y, col + x) == colour) {
                recipe.sources.push_back({y * raw.mosaic_step + x, x && y ? 1 : 2});
                total += recipe.sources.back().weight;
            }
        }
    }
    recipe.scale = total ? 256 / total : 0;
    return recipe;
}

// For the columns from `first` on that have the same place in the pattern.
void lin_interpolate_loop(RAW& raw, const Recipe& recipe, int row, int first, int period, int channel)
{
    const uint16_t* const cells = raw.mosaic_row(row);
    RawPixel* const pixels = raw.image_row(row);
    for (int col = first; col < raw.width - 1; col += period) {
        int sum = 0;
        for (const Recipe::Source& source : recipe.sources)
            sum += cells[col + source.offset] * source.weight;
        pixels[col][channel] = uint16_t(sum * recipe.scale >> 8);
    }
}

}  // namespace

void RAW::border_interpolate(int border)
{
    share_rows(0, height, [&](int row) {
        const bool wholeRow = row < border || row >= height - border || width <= 2 * border;
        for (int col = 0; col < width; col = !wholeRow && col + 1 == border ? width - border : col + 1)
            image_row(row)[col] = meanOfNeighbours(*this, row, col);
    });
}

void RAW::lin_interpolate()
{
    border_interpolate(1);
    const Size period = pattern_size();
    std::vector<Recipe> recipes;
    for (int row = 0; row < period.height; ++row)
        for (int col = 1; col <= period.width; ++col)
            for (int c = 0; c < 4; ++c)
                recipes.push_back(recipeFor(*this, row, col, c));
    share_rows(1, height - 1, [&](int row) {
        const Recipe* recipe = &recipes[row % period.height * period.width * 4];
        for (int col = 1; col <= period.width; ++col)
            for (int c = 0; c < 4; ++c)
                lin_interpolate_loop(*this, *recipe++, row, col, period.width, c);
    });
}
