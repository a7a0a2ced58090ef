// Straightens scanned pages. The ink is summed along lines of every slope, by a fast Radon transform; at the
// slope of the text these sums change most from one line to the next.
#include <algorithm>
#include <cmath>
#include <vector>

#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/frame/steps.h"

namespace {

// Must stay 8, because countInk reads the marks of a group as one 64-bit word.
const int groupSize = 8;  // pixels of a row that are counted together

double degrees(double radians)
{
    return radians * 180 / M_PI;
}

// Counts of dark pixels, in column-major order.
struct Matrix {
    // The transform adds and compares whole columns, so the counts of a column lie next to each
    // other in memory. They start at zero.
    int columns, rows;
    std::vector<uint16_t> counts = std::vector<uint16_t>(size_t(columns) * size_t(rows));

    uint16_t* column(int x) { return &counts[size_t(x) * size_t(rows)]; }
};

// The darkest channel decides, so a strong colour such as pure red counts as ink too. Alpha is
// ignored.
TVK_FAST
void markDark(const Colour* __restrict pixels, int count, int level, uint8_t* __restrict marks)
{
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        memcpy(&pixel, pixels + x, sizeof pixel);
        marks[x] = int(std::min({pixel & 255, pixel >> 8 & 255, pixel >> 16 & 255})) < level;
    }
}

Matrix countInk(const TVK_BITMAP& picture, int groups, int level)
{
    // The transform joins blocks of doubling width and needs a power of two: 100 groups get 128
    // columns, and the 28 extra ones stay zero.
    int columns = 1;
    while (columns < groups)
        columns *= 2;
    Matrix ink = {columns, picture.Height};
    ColourRows rows(picture);
    // Rounded up to whole groups. The marks beyond the picture's width are not written and stay 0.
    std::vector<uint8_t> marks(size_t(groups) * groupSize);
    for (int y = 0; y < picture.Height; ++y) {
        markDark(rows.row(tvkSeenRow(picture, y)), picture.Width, level, marks.data());
        for (int x = 0; x < groups; ++x) {
            uint64_t group;
            memcpy(&group, &marks[size_t(x) * groupSize], sizeof group);
            // The marks are 0 or 1, so the sum is at most 8 and fits into the top byte.
            ink.column(x)[y] = uint16_t(group * 0x0101010101010101 >> 56);  // the sum of its bytes
        }
    }
    return ink;
}

// Adds the right column moved up by `shift` rows. Where it has run out, the left column is taken
// alone, and a shift beyond the height copies the left column whole.
TVK_FAST
void addShifted(const uint16_t* left, const uint16_t* right, int shift, int rows, uint16_t* __restrict sums)
{
    const int both = std::max(rows - shift, 0);
    for (int y = 0; y < both; ++y)
        sums[y] = uint16_t(left[y] + right[y + shift]);
    std::copy(left + both, left + rows, sums + both);
}

TVK_FAST
uint64_t squaredSteps(const uint16_t* sums, int rows)
{
    uint64_t total = 0;
    for (int y = 0; y + 1 < rows; ++y) {
        // A negative difference wraps round, but its square is still right in 32 bits: 3 - 5 gives
        // 4.
        const uint32_t step = uint32_t(sums[y] - sums[y + 1]);
        total += step * step;
    }
    return total;
}

// The contrast between lines that fall by 0, 1, 2 ... rows over the whole matrix.
std::vector<uint64_t> deskewProjection(Matrix sums)
{
    Matrix joined = {sums.columns, sums.rows};
    // After each pass, column x + slope holds the sums along lines that fall by `slope` rows
    // across the block starting at x. For slope 3 in a block of four, both halves have slope 1 and
    // the right one is shifted by 2, which gives the rows 0, 1, 2 and 3.
    for (int step = 1; step < sums.columns; step *= 2) {
        for (int x = 0; x < sums.columns; x += 2 * step)
            for (int slope = 0; slope < 2 * step; ++slope)
                addShifted(sums.column(x + slope / 2), sums.column(x + slope / 2 + step), (slope + 1) / 2,
                           sums.rows, joined.column(x + slope));
        std::swap(sums, joined);
    }
    std::vector<uint64_t> contrasts(size_t(sums.columns));
    for (int x = 0; x < sums.columns; ++x)
        contrasts[size_t(x)] = squaredSteps(sums.column(x), sums.rows);
    return contrasts;
}

// The rotation, in degrees, that makes the text lines horizontal.
double measureSkew(const TVK_BITMAP& picture, double threshold)
{
    const int groups = (picture.Width + groupSize - 1) / groupSize;
    // The threshold is a fraction of full brightness: 0.5 becomes level 128. At 0 no pixel is
    // dark, and the skew is 0.
    Matrix ink = countInk(picture, groups, int(std::ceil(std::clamp(threshold, 0., 1.) * 255)));
    const int columns = ink.columns, rows = ink.rows;
    const std::vector<uint64_t> falling = deskewProjection(ink);
    // Mirroring turns rising lines into falling ones, so the same transform measures them. Just
    // the real groups are swapped, which keeps the zero columns at the end.
    for (int x = 0; x < groups / 2; ++x)
        std::swap_ranges(ink.column(x), ink.column(x) + rows, ink.column(groups - 1 - x));
    const std::vector<uint64_t> rising = deskewProjection(std::move(ink));

    // Ties go to the horizontal, so that a page with a single speck is not rotated.
    int skew = 0;
    uint64_t best = falling[0];
    for (int slope = 1 - columns; slope < columns; ++slope) {
        const uint64_t contrast = slope < 0 ? rising[size_t(-slope)] : falling[size_t(slope)];
        if (contrast > best) {
            best = contrast;
            skew = slope;
        }
    }
    // The skew is in rows across the full matrix width in pixels. With 128 columns and a skew of
    // 16 the slope is 16 / 1024, so the result is about -0.9 degrees.
    return -degrees(std::atan(double(skew) / columns / groupSize));
}

}  // namespace

short tvkDeskew2(TVK_BITMAP* from, TVK_BITMAP* to, const int*, const unsigned char background[4],
                 double threshold, int smooth)
{
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        const double angle = measureSkew(*source, threshold);
        const bool isSmooth = smooth || source->Type & (tvkTypeGrey | tvkAlphaTypes);
        Steps page(source);
        // A straight page skips this conversion. For others, change works on a copy, so the source
        // stays as it was.
        if (angle != 0)
            page.change([&](TVK_BITMAP* picture) { return tvkMakeRoomForColour(picture, background); });
        return page.then(isSmooth ? tvkRotate2 : tvkRotateOnColour, background, angle).handOver(target);
    });
}

// Takes the line from the leftmost to the rightmost dark pixel as the page's slope. If several
// pixels share the outermost column, the uppermost one counts.
short tvkDeskew(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], const unsigned char background[4])
{
    Area area;
    if (from->Type & tvkTrueColourTypes || tvkClip(from, rect, &area))
        return tvkUnsuitable;
    return tvkInBytes(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        // The bounds start outside the area and crossed over, so an area without dark pixels gives
        // an angle of 0, as does one with a single dark column.
        int left = area.x + area.width, leftRow = 0, right = area.x - 1, rightRow = 0;
        GreyRows rows(*source);
        for (int y = area.y; y < area.y + area.height; ++y) {
            const uint8_t* const row = rows.row(tvkSeenRow(*source, y));
            for (int x = area.x; x < area.x + area.width; ++x) {
                if (row[x] < 128 && x < left)
                    left = x, leftRow = y;
                if (row[x] < 128 && x > right)
                    right = x, rightRow = y;
            }
        }
        const double angle = left < right ? degrees(std::atan2(rightRow - leftRow, right - left)) : 0;
        // Lines of 45 degrees or more are turned upright instead of level, so the rotation never
        // exceeds 45 degrees: 60 gives 30, and 30 gives -30.
        return tvkRotate2(source, target, background,
                          angle >= 45    ? 90 - angle
                          : angle <= -45 ? -90 - angle
                                         : -angle);
    });
}
