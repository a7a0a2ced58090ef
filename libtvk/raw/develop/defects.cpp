// Sensor defects: dead cells, dark current (removed with a dark frame), and mismatched greens.
#include <cmath>
#include <vector>

#include "libtvk/core/io/stream.h"
#include "libtvk/raw/raw.h"

namespace {

// The mean of the nonzero cells of the same colour within a distance of 2.
uint16_t meanAround(RAW& raw, int row, int col)
{
    const int colour = raw.fcol(row, col);
    int sum = 0, count = 0;
    for (int y = row - 2; y <= std::min(row + 2, raw.height - 1); ++y) {
        for (int x = col - 2; x <= std::min(col + 2, raw.width - 1); ++x) {
            const int value = raw.mosaic_row(y)[x];
            if (value != 0 && raw.fcol(y, x) == colour) {
                sum += value;
                ++count;
            }
        }
    }
    return uint16_t(count ? sum / count : 0);
}

// The next number in the header of a PGM file, with the white space that ends it; -1 when there is none.
int readHeaderNumber(ByteReader& in)
{
    int number = -1;
    while (in.left() > 0) {
        int letter = in.u8();
        if (letter == '#')
            while (letter != '\n' && in.left() > 0)
                letter = in.u8();
        if (isdigit(letter))
            number = std::min(std::max(number, 0), 0xFFFFF) * 10 + letter - '0';
        else if (number >= 0)
            return isspace(letter) ? number : -1;
    }
    return -1;
}

struct Neighbours {
    double mean, spread;
};

Neighbours describe(const std::array<int, 4>& values)
{
    int sum = 0, distances = 0;
    for (int i = 0; i < 4; ++i) {
        sum += values[i];
        for (int j = 0; j < i; ++j)
            distances += abs(values[i] - values[j]);
    }
    return {sum / 4.0, distances / 6.0};
}

}  // namespace

// Works in raster order, so repaired cells feed into later repairs.
void RAW::remove_zeroes()
{
    for (int row = 2; row < height; ++row) {
        uint16_t* const cells = mosaic_row(row);
        for (int col = 2; col < width; ++col)
            if (cells[col] == 0)
                cells[col] = meanAround(*this, row, col);
        poll();
    }
}

bool RAW::subtract(const char* darkFramePath)
{
    tvkStreamName name;
    tvkStreamNameSet(&name, darkFramePath);
    const OwnedStream stream(tvkStreamOpen(&name, tvkStreamRead));
    if (!stream)
        return false;
    ByteReader dark(stream.get());
    if (dark.u8() != 'P' || dark.u8() != '5')
        return false;
    for (const int wanted : {width, height, 0xFFFF})
        if (readHeaderNumber(dark) != wanted)
            return false;
    if (dark.left() < 2 * size_t(width) * height)
        return false;

    for (int row = 0; row < height; ++row)
        for (int col = 0; col < width; ++col)
            mosaic_row(row)[col] = clip16(mosaic_row(row)[col] - dark.be16());
    black = 0;
    std::fill(std::begin(channel_black), std::end(channel_black), 0);
    return true;
}

// Where the picture is flat, the second green takes the level of the first.
void RAW::green_matching()
{
    if (half_resolution || shrink)
        return;
    int top = 2, left = 2;
    if (pattern_color(top, left) != 3)
        ++top;
    if (pattern_color(top, left) != 3)
        ++left;
    if (pattern_color(top, left) != 3)
        --top;

    const ptrdiff_t down = mosaic_step;
    const std::vector<uint16_t> before(mosaic, mosaic_row(height - 1) + width);
    for (int row = top; row < height - 3; row += 2) {
        for (int col = left; col < width - 3; col += 2) {
            const uint16_t* const cell = &before[row * down + col];
            const Neighbours first =
                describe({cell[-down - 1], cell[-down + 1], cell[down - 1], cell[down + 1]});
            const Neighbours second = describe({cell[-2 * down], cell[2 * down], cell[-2], cell[2]});
            if (*cell < 0.95 * maximum && std::max(first.spread, second.spread) < 0.01 * maximum &&
                second.mean > 0)
                mosaic_row(row)[col] = uint16_t(std::min(float(*cell * first.mean / second.mean), 65535.f));
        }
        poll();
    }
}
