// The last stages: upright rows of square pixels, sRGB, and the brightness.
#include <cmath>
#include <mutex>
#include <vector>

#include "libtvk/core/fast.h"
#include "libtvk/raw/raw.h"

namespace {

// Turns the picture upright, converts its colours, makes its pixels square and sets up the output
// curve. The two geometric steps go through resample, which swaps in a new image and then updates
// height and width. convert_to_rgb also fills the histogram from which make_output_curve finds the
// white point, so it has to run first when the picture is brightened. developed_size works out the
// final size in advance with the same size functions.
const int histogramBins = 0x2000;

// The upright size of a picture that is stored rotated by 45 degrees, with its left corner in cornerRow.
RAW::Size uprightSize(int cornerRow, int height)
{
    // A corner in row 100 of 300 rows gives 141 x 282.
    return {int(cornerRow / M_SQRT1_2), int((height - cornerRow) / M_SQRT1_2)};
}

RAW::Size squareSize(RAW::Size size, double pixelAspect)
{
    // One side grows and neither shrinks: an aspect of 2 doubles the width, 0.5 doubles the
    // height.
    if (pixelAspect > 1)
        return {int(size.width * pixelAspect + 0.5), size.height};
    return {size.width, int(size.height / pixelAspect + 0.5)};
}

// Replaces the image with one of another size; `make` computes each row from the old image.
void resample(RAW& raw, RAW::Size size,
              const std::function<void(const RawPixel* before, int row, RawPixel* result)>& make)
{
    const RawPixel* const before = raw.image;
    // Holds the old pixels until the function returns, since `before` still points into them.
    const PixelBlock keptSoLong = raw.allocate_image(size.height, size.width);
    raw.share_rows(0, size.height, [&](int row) { make(before, row, raw.image_row(row)); });
    // Set only after the last row, because the callers' `make` functions read height and width as
    // the size of the old image.
    raw.height = size.height;
    raw.width = size.width;
}

typedef float Channels __attribute__((vector_size(16)));

inline Channels channelsOf(const RawPixel& pixel)
{
    return Channels{float(pixel[0]), float(pixel[1]), float(pixel[2]), float(pixel[3])};
}

inline RawPixel pixelOf(Channels channels)
{
    RawPixel pixel;
    // Cuts off the fraction, so a caller that wants rounding adds 0.5 first. Channels must lie
    // within 16 bits.
    for (int c = 0; c < 4; ++c)
        pixel[c] = uint16_t(int(channels[c]));
    return pixel;
}

inline Channels mix(Channels one, Channels other, float shareOfOther)
{
    return one * (1 - shareOfOther) + other * shareOfOther;
}

// The matrix has zeros for channels that the camera lacks.
TVK_FAST void applyMatrix(uint16_t* values, int pixels, const std::array<std::array<float, 4>, 3> matrix)
{
    for (int i = 0; i < pixels; ++i, values += 4) {
        // Copied first, as the results overwrite the values that the later sums still need.
        const float camera[4] = {float(values[0]), float(values[1]), float(values[2]), float(values[3])};
        for (int c = 0; c < 3; ++c) {
            const std::array<float, 4>& m = matrix[c];
            values[c] =
                clip16(int(m[0] * camera[0] + m[1] * camera[1] + m[2] * camera[2] + m[3] * camera[3]));
        }
        values[3] = 0;
    }
}

// The bin above which a hundredth of the pixels lie.
int brightBin(const int* histogram, int64_t pixels)
{
    // Counts down from the brightest bin: of 1,000,000 pixels, it stops where more than 10,000
    // have been passed. Bin 32 is the lowest answer, so a nearly black picture is not brightened
    // without limit.
    int bin = histogramBins - 1;
    for (int64_t above = 0; bin > 32; --bin)
        if ((above += histogram[bin]) > pixels / 100)
            break;
    return bin;
}

}  // namespace

RAW::Size RAW::developed_size() const
{
    // fuji_diagonal is the corner row plus one, so that 0 can mean a picture that is not rotated.
    return squareSize(
        fuji_diagonal ? uprightSize(fuji_diagonal - 1, height) : trimmed_size.value_or(Size{width, height}),
        pixel_aspect);
}

void RAW::fuji_rotate()
{
    if (!fuji_diagonal)
        return;
    // Halved and rounded up like the image's sides: row 101 becomes 51.
    const int cornerRow = (fuji_diagonal - 1 + shrink) >> shrink;
    const Size size = uprightSize(cornerRow, height);
    resample(*this, size, [&](const RawPixel* before, int row, RawPixel* result) {
        for (int col = 0; col < size.width; ++col) {
            // Output pixel (0, 0) lies at the left corner. A step down the output goes down and
            // right in the stored picture, a step to the right goes up and right.
            const float y = float(cornerRow + (row - col) * M_SQRT1_2), x = float((row + col) * M_SQRT1_2);
            const int top = int(y), left = int(x);
            // Mixing needs the next row and column as well. y is tested before truncation, since
            // int(-0.5) would pass as row 0. Places outside the stored picture become black.
            if (y < 0 || top > height - 2 || left > width - 2) {
                result[col] = {};
                continue;
            }
            const RawPixel* const upper = before + ptrdiff_t(top) * width + left;
            const RawPixel* const lower = upper + width;
            result[col] = pixelOf(mix(mix(channelsOf(upper[0]), channelsOf(upper[1]), x - left),
                                      mix(channelsOf(lower[0]), channelsOf(lower[1]), x - left), y - top));
        }
    });
    // The picture is upright now, and a second call must do nothing.
    fuji_diagonal = 0;
}

void RAW::convert_to_rgb()
{
    const bool converts = !raw_colors && colors > 1;
    std::array<std::array<float, 4>, 3> matrix = {};
    // Has to come before colors changes, to take in a fourth camera channel.
    for (int i = 0; i < 3; ++i)
        std::copy_n(camera_to_rgb[i], colors, matrix[i].begin());
    if (colors > 1)
        colors = 3;

    const int bandRows = 64;
    std::mutex guard;
    share_work((height + bandRows - 1) / bandRows, [&](int band) {
        // Each band counts for itself, so the lock is needed just once per band. Without
        // brightening the table is empty and the merging loop does nothing.
        std::vector<int> counts(brightens() ? 3 * histogramBins : 0);
        for (int row = band * bandRows; row < std::min((band + 1) * bandRows, height); ++row) {
            RawPixel* const pixels = image_row(row);
            if (converts)
                applyMatrix(pixels->data(), width, matrix);
            for (int col = 0, end = brightens() ? width : 0; col < end; ++col)
                for (int c = 0; c < 3; ++c)
                    ++counts[c * histogramBins + (pixels[col][c] >> 3)];
        }
        const std::lock_guard<std::mutex> lock(guard);
        for (size_t i = 0; i < counts.size(); ++i)
            histogram[i / histogramBins][i % histogramBins] += counts[i];
    });
}

void RAW::stretch()
{
    const Size size = squareSize({width, height}, pixel_aspect);
    if (size.width == width && size.height == height)
        return;
    const bool widens = pixel_aspect > 1;
    resample(*this, size, [&](const RawPixel* before, int row, RawPixel* result) {
        for (int col = 0; col < size.width; ++col) {
            const double place = widens ? col / pixel_aspect : row * pixel_aspect;
            const int last = (widens ? width : height) - 1;
            // At the far edge the last pixel is mixed with itself: 100 columns widened to 200 put
            // column 199 at place 99.5, where both indices are 99.
            const int first = std::min(int(place), last), second = std::min(first + 1, last);
            const auto at = [&](int i) {
                return channelsOf(widens ? before[ptrdiff_t(row) * width + i]
                                         : before[ptrdiff_t(i) * width + col]);
            };
            result[col] = pixelOf(mix(at(first), at(second), float(place - first)) + 0.5f);
        }
    });
}

void RAW::make_output_curve()
{
    int white = brightens() ? 0 : histogramBins;
    for (int c = 0; c < colors && brightens(); ++c)
        white = std::max(white, brightBin(histogram[c], int64_t(width) * height));
    // A bin spans 8 values, so without brightening white is 65536; a brightness of 2 halves that
    // to 32768. The upper bound keeps the range within an int.
    const double range = std::clamp(8.0 * white / brightness, 1.0, 1e9);
    gamma_curve(gamma_params.power, gamma_params.slope, Gamma::FromLinear, int(range));
}
