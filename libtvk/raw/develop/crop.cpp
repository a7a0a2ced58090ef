// The visible area of the sensor, and the black level of the areas around it that no light reaches.
#include "libtvk/raw/develop/crop.h"

#include <cstring>
#include <numeric>
#include <vector>

namespace {

// The bottom and right edges are exclusive.
struct Area {
    int64_t top, left, bottom, right;
};

std::vector<Area> maskedAreas(const RAW& raw)
{
    std::vector<Area> areas;
    for (const int* const given : raw.mask)
        areas.push_back({given[0], given[1], given[2], given[3]});
    Area &first = areas[0], &second = areas[1];
    // A positive right edge means that the file gave absolute coordinates, which are used as they
    // are.
    if (first.right > 0 || raw.masked_area == RAW::MaskedArea::None)
        return areas;
    if (raw.masked_area == RAW::MaskedArea::Top) {
        first.bottom = raw.top_margin;
        first.right = raw.width;
        return areas;
    }
    // Values from the file act as offsets to the edges of the two side areas.
    if (raw.masked_area == RAW::MaskedArea::InnerSides) {
        // With offsets of 0, a left margin of 50, a width of 4000 and a raw width of 4100, the
        // areas become columns 2 to 47 and 4052 to 4099.
        first.left = second.left += 2;
        first.right -= 2;
    }
    first.top = second.top = raw.top_margin;
    first.bottom = second.bottom = raw.top_margin + raw.height;
    first.right += raw.left_margin;
    second.left += raw.left_margin + raw.width;
    second.right += raw.raw_width;
    return areas;
}

struct Darkness {
    uint64_t sums[4] = {}, counts[4] = {}, zeros = 0;
};

Darkness measure(RAW& raw)
{
    Darkness found;
    for (const Area& area : maskedAreas(raw)) {
        // Areas may come from the file, so they are cut to the sensor; one that is reversed or
        // lies outside contributes nothing.
        const int64_t left = std::max<int64_t>(area.left, 0),
                      right = std::min<int64_t>(area.right, raw.raw_width);
        for (int64_t row = std::max<int64_t>(area.top, 0);
             row < std::min<int64_t>(area.bottom, raw.raw_height); ++row) {
            const uint16_t* const cells = raw.raw_row(int(row));
            for (int64_t col = left; col < right; ++col) {
                // The pattern starts at the visible area, so the margins are subtracted, and
                // positions above or left of it are negative.
                const int colour = raw.pattern_color(int(row) - raw.top_margin, int(col) - raw.left_margin);
                found.sums[colour] += cells[col];
                ++found.counts[colour];
                found.zeros += cells[col] == 0;
            }
        }
    }
    return found;
}

void takeMeasuredBlack(RAW& raw)
{
    const Darkness dark = measure(raw);
    const uint64_t cells = std::accumulate(dark.counts, dark.counts + 4, uint64_t(0));
    if (raw.raw_decoder == &RAW::canon_600_load_raw && raw.width < raw.raw_width && cells > 0) {
        const uint64_t mean = std::accumulate(dark.sums, dark.sums + 4, uint64_t(0)) / cells;
        // The level is set 4 below the mean but not under 0: a mean of 130 gives 126, a mean of 3
        // gives 0.
        raw.black = uint32_t(std::max<uint64_t>(mean, 4) - 4);
        raw.canon_600_correct();
    } else if (dark.zeros < dark.counts[0] && dark.counts[1] && dark.counts[2] && dark.counts[3]) {
        // Reached only if every colour was measured, so no count is 0 here: fewer zeros than cells
        // of colour 0 implies that there are such cells. With more zeros than that, the areas are
        // not believed and the earlier black stays.
        for (int c = 0; c < 4; ++c)
            raw.channel_black[c] = uint32_t(dark.sums[c] / dark.counts[c]);
        // The measured levels are the whole black.
        raw.black = raw.channel_black[4] = raw.channel_black[5] = raw.channel_black[6] = 0;
    }
}

// Without a colour filter there is nothing to demosaic.
void makeGreyPixels(RAW& raw)
{
    raw.allocate_image(raw.height, raw.width);
    raw.share_rows(0, raw.height, [&](int row) {
        // The value goes to channel 0 and the other channels become 0.
        std::transform(raw.mosaic_row(row), raw.mosaic_row(row) + raw.width, raw.image_row(row),
                       [](uint16_t cell) { return RawPixel{cell}; });
    });
    raw.release_cells();
}

}  // namespace

void trimImage(RAW& raw, int top, int left, RAW::Size size)
{
    // The part must lie within the picture. Rows then only move towards the start, so going from
    // top to bottom overwrites no row that is still to be read; a row may overlap its own target,
    // hence memmove.
    for (int row = 0; row < size.height; ++row)
        memmove(raw.image + size_t(row) * size.width, raw.image_row(top + row) + left,
                size.width * sizeof(RawPixel));
    // The new size is set last, because the loop above still has to find the rows by the old one.
    raw.image_width = raw.width = size.width;
    raw.image_height = raw.height = size.height;
}

// Each sensor row runs diagonally through the mosaic, up and to the right. With a fuji_diagonal of
// 100 and no fuji_layout, the first cells of row 0 go to (y, x) = (99, 0), (99, 1), (98, 1), (98,
// 2). With fuji_layout a row takes every other step of such a staircase, and the next row the
// steps between. Cells that fall outside the mosaic are dropped.
void RAW::unfold_diagonal_row(int row, const uint16_t* cells)
{
    for (int col = 0; col < (fuji_layout ? fuji_diagonal : 2 * fuji_diagonal); ++col) {
        const int y = fuji_diagonal - 1 + (fuji_layout ? row / 2 - col : row - col / 2);
        const int x = fuji_layout ? col + (row + 1) / 2 : row + (col + 1) / 2;
        if (y >= 0 && y < height && x < width)
            mosaic_row(y)[x] = cells[col];
    }
}

void RAW::crop_masked_pixels()
{
    if (sensor_correction)
        (this->*sensor_correction)();
    if (!fuji_diagonal) {
        // The mosaic is a window into the raw cells here, not a copy, so changes to one show in
        // the other.
        mosaic = raw_row(top_margin) + left_margin;
        mosaic_step = raw_width;
    } else if (!mosaic) {
        // Skipped if a mosaic exists already. No two sensor cells share a target, so the rows can
        // be unfolded in parallel.
        allocate_mosaic();
        share_rows(0, raw_height - 2 * top_margin,
                   [&](int row) { unfold_diagonal_row(row, raw_row(top_margin + row) + left_margin); });
    }
    // The masked areas are read from the raw cells, so this must come before makeGreyPixels()
    // releases them.
    takeMeasuredBlack(*this);
    if (!cfa_pattern)
        makeGreyPixels(*this);
}
