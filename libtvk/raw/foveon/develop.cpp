// From the three layers of the older Foveon sensors to linear RGB. The layers tell colours apart poorly, so
// the matrix has large coefficients, and most of the work goes into suppressing the colour noise that it
// would amplify.
#include <cfloat>
#include <cmath>

#include "libtvk/raw/develop/crop.h"
#include "libtvk/raw/foveon/calibration.h"

namespace {

// The working form of a pixel. Its ints are wider than the 16 bits of a stored channel, so a step
// may overshoot while it calculates; store() limits the result.
typedef std::array<int, 3> Triple;

// The channels are signed until the last step.
Triple valuesOf(const RawPixel& pixel)
{
    // The cast brings back the sign: a stored 0xFFF6 is read as -10 and not as 65526.
    return {int16_t(pixel[0]), int16_t(pixel[1]), int16_t(pixel[2])};
}

void store(RawPixel& pixel, const Triple& values)
{
    // Limited to the range of int16_t, because valuesOf reads the channel back as signed. Without
    // this, 40000 would come back as -25536.
    for (int c = 0; c < 3; ++c)
        pixel[c] = uint16_t(std::clamp(values[c], -0x8000, 0x7FFF));
}

int sumOf(const Triple& values)
{
    return values[0] + values[1] + values[2];
}

// `change` sees one pixel at a time, inside the callback given to share_rows. It should carry
// nothing from pixel to pixel, so that the result does not depend on the order of the rows.
template <class Change>
void changePixels(RAW& raw, const Change& change)
{
    raw.share_rows(0, raw.height, [&](int row) {
        for (RawPixel *pixel = raw.image_row(row), *const end = pixel + raw.width; pixel != end; ++pixel) {
            Triple values = valuesOf(*pixel);
            change(values);
            store(*pixel, values);
        }
    });
}

// ---- Black and gain ----

FoveonCalibration::Drift driftAt(const RAW& raw, const FoveonCalibration& camera, int row, int c)
{
    const FoveonCalibration::Drift &top = camera.drift[0][c], &bottom = camera.drift[1][c];
    // Row 0 gets the top values, the last row the bottom ones. In 101 rows, offsets of 4 and 8
    // give 5 at row 25. The height must be above 1.
    const double share = row / (raw.height - 1.0);
    return {float(top.gradient + share * (bottom.gradient - top.gradient)),
            float(top.offset + share * (bottom.offset - top.offset))};
}

// The mean of a dark strip without its two extremes. Not for the first row.
float foveon_avg(const RawPixel* pixels, int c, const int* columns, float filter)
{
    float sum = 0, least = FLT_MAX, most = -FLT_MAX;
    for (int col = columns[0]; col <= columns[1]; ++col) {
        const int level = int16_t(pixels[col][c]);
        // The first column of the strip needs its left neighbour too. For column 0 that is the
        // element before the row, hence the exception for the first row.
        const float value = level + (level - int16_t(pixels[col - 1][c])) * filter;
        sum += value;
        least = std::min(least, value);
        most = std::max(most, value);
    }
    // Both ends belong to the strip. 9, 10, 11, 12 and 50 add up to 92; without 9 and 50 that is
    // 33 / 3 = 11. One or two values get a plain mean, as leaving out two would divide by zero or
    // less.
    const int count = columns[1] - columns[0] + 1;
    return count <= 2 ? sum / count : (sum - least - most) / (count - 2);
}

// The black level of one channel, for each row.
std::vector<float> measureBlack(RAW& raw, const FoveonCalibration& camera, int c)
{
    const int rows = raw.height, unsteadyTop = 8, unsteadyBottom = 11;
    std::vector<float> black(rows);
    for (int row = unsteadyTop; row < rows; ++row) {
        const auto strip = [&](int i) {
            return foveon_avg(raw.image_row(row), c, camera.shieldColumns[i], camera.columnFilter);
        };
        const FoveonCalibration::Drift drift = driftAt(raw, camera, row, c);
        // correctLevels subtracts black + offset + gradient * (place - 0.5), with place running
        // from 0 to 1 along the row. With strip 0 at the left end and strip 1 at the right, these
        // amounts are black + offset - gradient / 2 and black + offset + gradient / 2. Weighted 1
        // to 3 their mean is black + offset + gradient / 4, so black remains here.
        black[row] = (strip(0) + 3 * strip(1) - drift.gradient) / 4 - drift.offset;
    }
    // Rows 0 to 7 copy rows 8 to 15, and the last 11 rows copy the 11 before them, so at least 22
    // rows are needed. The top goes first: below 30 rows the second copy reads some of it.
    std::copy_n(&black[unsteadyTop], unsteadyTop, &black[0]);
    std::copy_n(&black[rows - 2 * unsteadyBottom], unsteadyBottom, &black[rows - unsteadyBottom]);
    return black;
}

void takeMedians(std::vector<float>& black)
{
    // The medians are taken from this copy, so that no row sees a neighbour that was already
    // replaced.
    const std::vector<float> measured = black;
    const size_t last = black.size() - 1;
    for (size_t row = 1; row < last; ++row) {
        const auto [low, high] = std::minmax(measured[row - 1], measured[row + 1]);
        // The median of three rows: for 10, 50, 12 the middle row becomes 12.
        black[row] = std::min(std::max(measured[row], low), high);
    }
    black[last] = (measured[last - 1] + measured[last]) / 2;
    // Uses medians, not measured values, so it has to follow the loop. It needs at least four
    // rows.
    black[0] = (black[1] + black[3]) / 2;
}

// A hundredth of the picture's mean is stray light.
double strayLight(RAW& raw, int c)
{
    double sum = 0, count = 0;
    // One pixel of each 4 x 4 is sampled, from levels not yet corrected.
    for (int row = 2; row < raw.height; row += 4)
        for (int col = 2; col < raw.width; col += 4, ++count)
            sum += int16_t(raw.image_row(row)[col][c]);
    return sum / (100 * count);
}

std::vector<float> rowBlacks(RAW& raw, const FoveonCalibration& camera, int c)
{
    std::vector<float> black = measureBlack(raw, camera, c);
    takeMedians(black);
    // About 0.041. If the row before has 100 and this one 200, the smoothed value is 104.1.
    const float follow = float(1 - exp(-1 / 24.0));
    float mean = black[0];
    for (int row = 1; row < raw.height; ++row)
        mean += black[row] = (black[row] - black[row - 1]) * follow + black[row - 1];
    mean /= raw.height;
    const double common = mean / 2 + strayLight(raw, c);
    float below = black.back();
    // Upwards over the result of the first run, so that a row is influenced by the rows below it
    // as well as those above.
    for (int row = raw.height - 1; row >= 0; --row) {
        below += (black[row] - mean - below) * follow;
        black[row] = float(below + common);
    }
    return black;
}

std::vector<std::array<float, 3>> gainsOfRow(const RAW& raw, const FoveonCalibration& camera, int row)
{
    const double place = row / (raw.height - 1.0) * (camera.gainRows - 1);
    // In the last row `place` is gainRows - 1; stopping one short keeps upper + 1 inside the grid,
    // with a share of 1. With 101 rows and 5 grid rows, row 30 is at 1.2: 0.8 of grid row 1 and
    // 0.2 of grid row 2.
    const int upper = std::min(int(place), camera.gainRows - 2), columns = camera.gainColumns;
    const float share = float(place - upper);
    std::vector<std::array<float, 3>> gains(columns);
    for (int i = 0; i < columns; ++i)
        for (int c = 0; c < 3; ++c)
            gains[i][c] = camera.gains[upper * columns + i][c] * (1 - share) +
                          camera.gains[(upper + 1) * columns + i][c] * share;
    return gains;
}

Triple linearised(const FoveonCalibration& camera, const Triple& levels)
{
    // Squares, then the products of channels 0 and 1, 0 and 2, 1 and 2, then cubes, in the order
    // of the polynomial's coefficients. The shifts keep them on the scale of the levels: 8192 has
    // the square 4096 and the cube 2048.
    int64_t terms[3][3];
    for (int c = 0; c < 3; ++c) {
        terms[0][c] = int64_t(levels[c]) * levels[c] >> 14;
        terms[1][2 - c] = int64_t(levels[(c + 1) % 3]) * levels[(c + 2) % 3] >> 14;
        terms[2][c] = levels[c] * terms[0][c] >> 14;
    }
    Triple result;
    for (int c = 0; c < 3; ++c) {
        float correction = 0;
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                correction += camera.polynomial[c][i][j] * float(terms[i][j]);
        result[c] = levels[c] + boundedInt(std::floor(correction));
    }
    return result;
}

void correctLevels(RAW& raw, const FoveonCalibration& camera)
{
    // All three are complete before a pixel changes, since the dark strips and the stray light are
    // measured in the same picture.
    const std::vector<float> black[3] = {rowBlacks(raw, camera, 0), rowBlacks(raw, camera, 1),
                                         rowBlacks(raw, camera, 2)};
    // Rounded up, so that cell + 1 stays inside the grid. For 1000 pixels and 33 grid columns it
    // is 32; the last pixel is in cell 31 and uses grid columns 31 and 32.
    const int cellWidth = (raw.width + camera.gainColumns - 2) / (camera.gainColumns - 1);
    raw.share_rows(0, raw.height, [&](int row) {
        const std::vector<std::array<float, 3>> gains = gainsOfRow(raw, camera, row);
        const FoveonCalibration::Drift drift[3] = {driftAt(raw, camera, row, 0), driftAt(raw, camera, row, 1),
                                                   driftAt(raw, camera, row, 2)};
        RawPixel* const pixels = raw.image_row(row);
        // Makes the first step of the row 0.
        Triple before = valuesOf(pixels[0]);
        for (int col = 0; col < raw.width; ++col) {
            Triple levels = valuesOf(pixels[col]);
            for (int c = 0; c < 3; ++c) {
                const int64_t step = levels[c] - before[c];
                // Kept before the correction, so that the next step is a difference of two
                // uncorrected levels.
                before[c] = levels[c];
                levels[c] += boundedInt(
                    std::floor(float(step + (step * step >> 14)) * camera.columnFilter - drift[c].offset -
                               drift[c].gradient * (float(col) / raw.width - 0.5) - black[c][row]));
            }
            // Mixes the channels, so the black of all three must be gone first. The gain follows
            // in a loop of its own.
            levels = linearised(camera, levels);
            const int cell = col / cellWidth, inside = col % cellWidth;
            for (int c = 0; c < 3; ++c) {
                // The two weights add up to cellWidth, which is divided out below. At 8 pixels
                // into a cell of 32 they are 24 and 8.
                const float gain = gains[cell][c] * (cellWidth - inside) + gains[cell + 1][c] * inside;
                levels[c] =
                    std::min(boundedInt(std::floor(levels[c] * gain / cellWidth / camera.neutral[c])), 32000);
            }
            store(pixels[col], levels);
        }
    });
}

// A word has row, column, and a bit for each neighbour to use in the repair.
void repairBadPixels(RAW& raw, const FoveonCalibration& camera)
{
    // 0x06407818 is row 100, column 120, with bits 3 and 4 set for the left and right neighbours.
    // Positions count from the uncropped sensor, hence keptCorner.
    for (const uint32_t word : camera.badPixels) {
        const int col = int(word >> 8 & 0xFFF) - camera.keptCorner[0],
                  row = int(word >> 20) - camera.keptCorner[1];
        const int count = __builtin_popcount(word & 0xFF);
        // Pixels at the edge are left alone, as their 3 x 3 would reach outside the picture.
        if (count == 0 || row < 1 || row > raw.height - 2 || col < 1 || col > raw.width - 2)
            continue;
        Triple sums = {};
        for (int bit = 0; bit < 8; ++bit) {
            // Skips place 4, the pixel itself: bit 3 is place 3, bit 4 is place 5.
            const int place = bit + (bit >= 4);  // in the 3 x 3 around the pixel
            const Triple neighbour = valuesOf(raw.image_row(row - 1 + place / 3)[col - 1 + place % 3]);
            for (int c = 0; c < 3 && word >> bit & 1; ++c)
                sums[c] += neighbour[c];
        }
        store(raw.image_row(row)[col], {sums[0] / count, sums[1] / count, sums[2] / count});
    }
}

// ---- Filters over 5 x 5 pixels ----

typedef std::array<int, 5> Weights;

// Calls change(values, blurred, col) for all pixels but a border of two. `blurred` is weighted along the
// rows, rounded and shifted down, then weighted along the columns; it is made of unchanged pixels.
template <class Change>
void withBlurred(RAW& raw, const Weights& across, int shift, const Weights& down, const Change& change)
{
    // The last five rows, already weighted along the row. Row r overwrites row r - 5.
    std::vector<Triple> ring(5 * size_t(raw.width));
    const auto ringAt = [&](int row, int col) -> Triple& { return ring[size_t(row % 5) * raw.width + col]; };
    for (int newest = 0; newest < raw.height; ++newest) {
        const RawPixel* const pixels = raw.image_row(newest);
        for (int col = 2; col < raw.width - 2; ++col) {
            for (int c = 0; c < 3; ++c) {
                int sum = 1 << (shift - 1);
                for (int i = 0; i < 5; ++i)
                    sum += across[i] * int16_t(pixels[col - 2 + i][c]);
                ringAt(newest, col)[c] = sum >> shift;
            }
        }
        // The ring now holds rows newest - 4 to newest, and the middle one is changed. Its own
        // weighted values are in the ring already, so writing to the picture does not disturb
        // later sums. Pictures with fewer than five rows or columns stay unchanged.
        for (int col = 2; newest >= 4 && col < raw.width - 2; ++col) {
            Triple blurred = {};
            for (int i = 0; i < 5; ++i)
                for (int c = 0; c < 3; ++c)
                    blurred[c] += down[i] * ringAt(newest - 4 + i, col)[c];
            RawPixel& pixel = raw.image_row(newest - 2)[col];
            Triple values = valuesOf(pixel);
            change(values, blurred, col);
            store(pixel, values);
        }
        raw.poll();
    }
}

// Red comes from the deepest layer, where light has spread the most.
void sharpenRed(RAW& raw)
{
    const Weights binomial = {1, 4, 6, 4, 1};
    int before = 0;
    withBlurred(raw, binomial, 4, binomial, [&](Triple& values, const Triple& blurred, int col) {
        // The weights add up to 16 each way and the first shift removes one 16, so 4 bits remain.
        // `before` is the mean of the left neighbour; it relies on the calls going from left to
        // right, and column 2 replaces what the previous row left in it.
        const int smooth = (blurred[0] + 8) >> 4, around = (7 * smooth + (col == 2 ? smooth : before)) >> 3;
        // Adds an eighth of the difference: 1000 among 840 becomes 1020.
        values[0] = std::min(values[0] + ((values[0] - around) >> 3), 32000);
        before = smooth;
    });
}

// Colours fade towards white before a layer saturates.
void fadeHighlights(RAW& raw, const FoveonCalibration& camera)
{
    int limit = 0xFFFF;
    for (int c = 0; c < 3; ++c)
        limit = std::min(limit, boundedInt(camera.saturation[c] / camera.neutral[c]));
    // Fading starts at 9/16 of the lowest saturation level and is complete at twice that.
    limit = limit * 9 >> 4;
    changePixels(raw, [limit](Triple& values) {
        // With a braced list minmax returns copies, so `most` stays the same while the loop below
        // overwrites the values.
        const auto [least, most] = std::minmax({values[0], values[1], values[2]});
        if (least <= limit)
            return;
        // In units of 1/0x4000. With a limit of 9000 and a least value of 13500, rest is 8192,
        // eased 12288 and share 9216, so each channel moves 56% of the way to the largest.
        const int one = 0x4000, rest = least >= 2 * limit ? 0 : one - (least - limit) * one / limit;
        const int eased = one - (rest * rest >> 14), share = eased * eased >> 14;
        for (int& value : values)
            value += (most - value) * share >> 14;
    });
}

// An eighth of all changes is taken back, to keep the brightness.
void applyChanges(Triple& values, const Triple& changes)
{
    // Changes of 80, 0, 0 become 70, -10, -10, and three changes of 8 become 5 each.
    for (int c = 0; c < 3; ++c)
        values[c] += changes[c] - (sumOf(changes) >> 3);
}

void smoothHues(RAW& raw, const FoveonCalibration& camera)
{
    const Weights tent = {0, 1, 2, 1, 0};
    withBlurred(raw, tent, 2, tent, [&](Triple& values, const Triple& blurred, int) {
        Triple changes;
        // The tent leaves four times the mean, hence the shift. The curve turns the distance from
        // that mean into the amount to take away.
        for (int c = 0; c < 3; ++c)
            changes[c] = -camera.hueNoise.foveon_apply_curve(values[c] - (blurred[c] >> 2));
        applyChanges(values, changes);
    });
}

// Towards the colour of the surroundings at the pixel's own brightness.
void smoothChroma(RAW& raw, const FoveonCalibration& camera)
{
    const Weights box = {1, 1, 1, 1, 1};
    withBlurred(raw, box, 2, box, [&](Triple& values, const Triple& blurred, int) {
        // `blurred` is 6.25 times the mean, as the box weighs 5 * 5 and the shift divides by 4. So
        // 375 below matches 60 here, and 174 is about 0x10000 / 375. For a pixel sum of 940 and a
        // mean sum of 1940 the ratio is 5242; a channel with the mean 800 has 5000 in `blurred`
        // and gives the target 400.
        const int64_t own = std::max(60 + sumOf(values), 0), around = sumOf(blurred);
        const int64_t ratio = around > 0 ? (own << 16) / (375 + around) : own * 174;
        for (int c = 0; c < 3; ++c)
            values[c] +=
                camera.lumaNoise.foveon_apply_curve(((ratio * blurred[c] + 0x8000) >> 16) - values[c]);
    });
}

void transformColours(RAW& raw, const FoveonCalibration& camera)
{
    changePixels(raw, [&](Triple& values) {
        Triple clean;
        for (int c = 0; c < 3; ++c)
            clean[c] = values[c] - camera.colourNoise[c].foveon_apply_curve(values[c]);
        const int grey = (clean[0] + 2 * clean[1] + clean[2]) >> 2;
        // Second pass: now the distance from grey is reduced, with the same curves.
        for (int c = 0; c < 3; ++c)
            clean[c] -= camera.colourNoise[c].foveon_apply_curve(clean[c] - grey);
        for (int c = 0; c < 3; ++c) {
            const float* const weights = camera.toOutput[c];
            const double level =
                double(weights[0] * clean[0]) + weights[1] * clean[1] + weights[2] * clean[2];
            // No channel is negative from here on. quarterPicture depends on that, as it adds up
            // the stored words without a signed cast.
            values[c] = std::clamp(boundedInt(level + 0.5), 0, 24000);
        }
    });
}

// ---- The same as smoothChroma over a wide area, with filters that run in each of the four directions ----

// Blocks of 4 x 4 pixels, smoothed upwards.
std::vector<Triple> quarterPicture(RAW& raw)
{
    const int rows = raw.height / 4, columns = raw.width / 4;
    std::vector<Triple> blocks(size_t(rows) * columns);
    // From the bottom, because each block takes in the finished one below it. Up to three rows and
    // columns that fill no block are left out.
    for (int row = rows - 1; row >= 0; --row) {
        for (int col = 0; col < columns; ++col) {
            const size_t index = size_t(row) * columns + col;
            for (int c = 0; c < 3; ++c) {
                int sum = 0;
                for (int i = 0; i < 16; ++i)
                    sum += raw.image_row(4 * row + i / 4)[4 * col + i % 4][c];
                // `sum` is 16 times the mean, and 1840 + 16 * 141 = 4096: 45% from below, 55% own.
                // A mean of 2000 above 1000 gives 1551.
                blocks[index][c] =
                    row == rows - 1 ? sum >> 4 : (1840 * blocks[index + columns][c] + 141 * sum + 2048) >> 12;
            }
        }
    }
    return blocks;
}

Triple follow(const Triple& before, const Triple& next)
{
    Triple result;
    // The weights add up to 8192, with 0.819 for the past. Its fourth power is 0.449, the weight
    // of the block below in quarterPicture, so the reach is the same in both.
    for (int c = 0; c < 3; ++c)
        result[c] = (6707 * before[c] + 1485 * next[c] + 4096) >> 13;
    return result;
}

void smoothWideChroma(RAW& raw, const FoveonCalibration& camera)
{
    const std::vector<Triple> blocks = quarterPicture(raw);
    const int columns = raw.width & ~3;
    std::vector<Triple> across(columns), smooth;
    for (int row = 0; row < (raw.height & ~3); ++row) {
        if (row % 4 == 0) {
            // Leftwards, then rightwards. Both runs start from black, which darkens the sides, but
            // the ratio below largely cancels that by scaling to the pixel's own sum.
            Triple running = {};
            for (int col = columns - 1; col >= 0; --col)
                across[col] = running = follow(running, blocks[size_t(row / 4) * (columns / 4) + col / 4]);
            running = {};
            for (Triple& values : across)
                values = running = follow(running, values);
        }
        // The downward run starts from the first row itself instead of black.
        if (row == 0)
            smooth = across;
        for (int col = 0; col < columns; ++col) {
            const Triple& around = smooth[col] = follow(smooth[col], across[col]);
            Triple values = valuesOf(raw.image_row(row)[col]), changes;
            // `around` has no negative values, so the divisor is at least 30. Sums of 970 and 1970
            // give a ratio of one half.
            const int64_t ratio = (int64_t(30 + sumOf(values)) << 16) / (30 + sumOf(around));
            for (int c = 0; c < 3; ++c)
                changes[c] = camera.chromaNoise[c].foveon_apply_curve(((around[c] * ratio + 0x8000) >> 16) -
                                                                      values[c]);
            applyChanges(values, changes);
            store(raw.image_row(row)[col],
                  {std::max(values[0], 0), std::max(values[1], 0), std::max(values[2], 0)});
        }
        raw.poll();
    }
}

}  // namespace

// Without its calibration the picture stays as it was decoded, and counts as damaged.
void RAW::foveon_interpolate()
{
    const std::optional<FoveonCalibration> camera = readFoveonCalibration(*this);
    if (!camera)
        return derror();
    correctLevels(*this, *camera);
    // Follows the levels, so that neighbours are averaged after their own correction, and precedes
    // the filters, which would spread a bad pixel.
    repairBadPixels(*this, *camera);
    sharpenRed(*this);
    fadeHighlights(*this, *camera);
    smoothHues(*this, *camera);
    smoothChroma(*this, *camera);
    transformColours(*this, *camera);
    smoothWideChroma(*this, *camera);
    // Last, because the strips, gains and bad pixels are all placed in the untrimmed picture.
    trimImage(*this, camera->picture.top, camera->picture.left, camera->picture.size());
}
