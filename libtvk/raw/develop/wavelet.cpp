// Noise reduction: the square roots of each channel are split into five levels of detail, and what is weaker
// than the threshold is dropped.
#include <cmath>
#include <vector>

#include "libtvk/raw/raw.h"

namespace {

// Factors of the threshold, from the finest level to the coarsest. Their number is also the number
// of levels.
const float levelNoise[] = {0.8002f, 0.2735f, 0.1202f, 0.0585f, 0.0291f};
const int leastSide = 32;  // the last level reaches half as far

typedef std::vector<float> Plane;

// What lies within the threshold becomes 0 and the rest moves nearer by it, so there is no jump:
// with a threshold of 2, 5 becomes 3 and 1 becomes 0.
float towardsZero(float value, float threshold)
{
    return value < -threshold ? value + threshold : value > threshold ? value - threshold : 0;
}

Plane smoothed(RAW& raw, const Plane& plane, int rows, int columns, int scale)
{
    // The transform needs cells it has already passed, so it writes to a separate line, which is
    // then copied back. Its weights are 1, 2 and 1, hence the division by 4.
    Plane result(plane.size()), line(std::max(rows, columns));
    for (int row = 0; row < rows; ++row) {
        RAW::hat_transform(line.data(), &plane[size_t(row) * columns], 1, columns, scale);
        for (int col = 0; col < columns; ++col)
            result[size_t(row) * columns + col] = line[col] / 4;
    }
    for (int col = 0; col < columns; ++col) {
        RAW::hat_transform(line.data(), &result[col], columns, rows, scale);
        for (int row = 0; row < rows; ++row)
            result[size_t(row) * columns + col] = line[row] / 4;
    }
    raw.poll();
    return result;
}

// Calls visit(index, value) for the values of a channel; in a mosaic, 2 x 2 cells have the same index.
template <class Visit>
void eachValue(RAW& raw, int channel, int columns, const Visit& visit)
{
    for (int row = 0; row < raw.height; ++row) {
        for (int col = 0; col < raw.width; ++col) {
            const size_t index = size_t(row >> raw.shrink) * columns + (col >> raw.shrink);
            if (!raw.mosaic)
                visit(index, raw.image_row(row)[col][channel]);
            else if (raw.fcol(row, col) == channel)
                visit(index, raw.mosaic_row(row)[col]);
        }
    }
}

// The gain stays in the stored values: 100 with two bits becomes 256 * sqrt(400) = 5120, and 5120
// squared over 0x10000 is 400. The caller has to scale the black levels and the maximum alike.
void denoiseChannel(RAW& raw, int channel, int rows, int columns, int gainBits)
{
    Plane coarse(size_t(rows) * columns), details(coarse.size());
    eachValue(raw, channel, columns,
              [&](size_t i, uint16_t value) { coarse[i] = 256 * sqrtf(float(value << gainBits)); });
    // What smoothing takes away is a level's detail. With a threshold of 0, the details and the
    // last coarse plane would add up to the input again.
    for (size_t level = 0; level < std::size(levelNoise); ++level) {
        Plane coarser = smoothed(raw, coarse, rows, columns, 1 << level);
        for (size_t i = 0; i < coarse.size(); ++i)
            details[i] += towardsZero(coarse[i] - coarser[i], raw.noise_threshold * levelNoise[level]);
        coarse = std::move(coarser);
    }
    eachValue(raw, channel, columns, [&](size_t i, uint16_t& value) {
        const float root = details[i] + coarse[i];
        value = uint16_t(std::min(root * root / 0x10000, 65535.f));
    });
}

// Each green is drawn towards the four of the other kind around it.
void pullGreensTogether(RAW& raw)
{
    // Red is 0 and blue 2, so a row with red gives green 1 and a row with blue green 3.
    const auto greenOf = [&](int row) { return raw.pattern_color(row, 0) | 1; };
    const ptrdiff_t down = raw.mosaic_step;
    // The greens are read from a copy, so that rows already changed do not influence the next
    // ones.
    const std::vector<uint16_t> before(raw.mosaic, raw.mosaic_row(raw.height - 1) + raw.width);
    for (int row = 1; row < raw.height - 1; ++row) {
        const int own = greenOf(row), other = greenOf(row + 1);
        // An eighth of the sum of four is half their mean, and the multipliers bring it to the
        // scale of this green. With equal multipliers and no black, a cell of 100 amid four of 144
        // has the mean 576 / 8 + 100 / 2 = 122.
        const float weight = 0.125f * raw.scale_mul[other] / raw.scale_mul[own];
        const float ownBlack = float(raw.channel_black[own]), otherBlack = float(raw.channel_black[other]);
        // Starts at column 2 if column 0 is green, else at 1, so that there is a neighbour on the
        // left.
        for (int col = (raw.pattern_color(row, 0) & 1) + 1; col < raw.width - 1; col += 2) {
            const uint16_t* const cell = &before[row * down + col];
            const int around = cell[-down - 1] + cell[-down + 1] + cell[down - 1] + cell[down + 1];
            const float mean =
                sqrtf(std::max((around - 4 * otherBlack) * weight + (*cell + ownBlack) / 2, 0.f));
            const float root = mean + towardsZero(sqrtf(*cell) - mean, raw.noise_threshold / 512);
            raw.mosaic_row(row)[col] = uint16_t(std::min(root * root + 0.5f, 65535.f));
        }
        raw.poll();
    }
}

}  // namespace

// The line is mirrored at both ends.
void RAW::hat_transform(float* result, const float* line, ptrdiff_t step, int size, int scale)
{
    for (int i = 0; i < size; ++i) {
        // With size 10 and scale 4, cell 8 reads cell 6 in place of 12. This reflects only once,
        // so the scale must be less than the size.
        const int before = abs(i - scale), behind = size - 1 - abs(size - 1 - i - scale);
        result[i] = 2 * line[i * step] + line[before * step] + line[behind * step];
    }
}

void RAW::wavelet_denoise()
{
    const int rows = (height + shrink) >> shrink, columns = (width + shrink) >> shrink;
    // With a maximum of 0 the loop below would never end.
    if (maximum == 0 || std::min(rows, columns) < leastSide)
        return;
    int gainBits = 0;
    // Brings the maximum to between 0x8000 and 0xFFFF: 4095 takes four bits and becomes 65520.
    while (maximum << gainBits < 0x8000)
        ++gainBits;
    maximum <<= gainBits;
    black <<= gainBits;
    for (int c = 0; c < 4; ++c)
        channel_black[c] <<= gainBits;

    // In a mosaic the second green is channel 3 and is smoothed on its own.
    const bool twoGreens = colors == 3 && mosaic;
    for (int c = 0; c < colors + twoGreens; ++c)
        denoiseChannel(*this, c, rows, columns, gainBits);
    if (twoGreens && cfa_pattern > 1000)
        pullGreensTogether(*this);
}
