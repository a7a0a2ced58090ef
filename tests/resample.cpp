// Resampling against the textbook formulas in double precision.
#include "libtvk/core/resample/resample.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <functional>
#include <random>

#include "libtvk/api/geometry.h"
#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"
#include "tests/support/picture.h"

namespace {

const double pi = std::acos(-1);

double sinc(double x)
{
    return x == 0 ? 1 : std::sin(pi * x) / (pi * x);
}

// weight takes a distance that is not negative and lies below radius. Its values need not add up
// to 1, because weightsFor divides by their sum.
struct Filter {
    short number;
    double radius;
    std::function<double(double)> weight;
};

// tvkFilterAverage is not in the table, as its shape depends on the direction of the scaling;
// weightsFor handles it. Formulas in two pieces meet where they change: both Mitchell pieces give
// 1/18 at x = 1.
const Filter filters[] = {
    {tvkFilterHermite, 1, [](double x) { return 2 * x * x * x - 3 * x * x + 1; }},
    {tvkFilterGaussian, 1.25, [](double x) { return std::exp(-2 * x * x); }},
    {tvkFilterBell, 1.5, [](double x) { return x < .5 ? .75 - x * x : (1.5 - x) * (1.5 - x) / 2; }},
    {tvkFilterBSpline, 2,
     [](double x) { return x < 1 ? (4 - 6 * x * x + 3 * x * x * x) / 6 : std::pow(2 - x, 3) / 6; }},
    {tvkFilterMitchell, 2,
     [](double x) {
         return x < 1 ? (21 * x * x * x - 36 * x * x + 16) / 18
                      : (-7 * x * x * x + 36 * x * x - 60 * x + 32) / 18;
     }},
    {tvkFilterLanczos, 3, [](double x) { return sinc(x) * sinc(x / 3); }},
    {tvkFilterHanning, 1, [](double x) { return (1 + std::cos(pi * x)) / 2; }},
    {tvkFilterCubic, 2,
     [](double x) {
         return x < 1 ? (3 * x * x * x - 5 * x * x + 2) / 2 : (-x * x * x + 5 * x * x - 8 * x + 4) / 2;
     }},
    {tvkFilterLanczos2, 2, [](double x) { return sinc(x) * sinc(x / 2); }},
};

// How much each old position counts for a new one.
std::vector<double> weightsFor(short filter, int position, int length, int oldLength)
{
    std::vector<double> weights(oldLength);
    // Pixel centres lie at halves. From 64 to 32 the scale is 2, and new position 0 has its centre
    // at 1, on the border between old pixels 0 and 1, which therefore weigh the same.
    const double scale = double(oldLength) / length, centre = (position + .5) * scale;
    double sum = 0;
    for (int i = 0; i < oldLength; ++i) {
        const double distance = std::abs(i + .5 - centre);
        // An unchanged length must copy the pixels, as filters such as the Gaussian would blur
        // them. Average when shrinking takes the overlap of each old pixel with the new one: from
        // 3 to 2, new position 0 covers 0 to 1.5, so the weights are 1, 0.5 and 0, or 2/3, 1/3 and
        // 0 after the division below. When enlarging it is linear interpolation.
        if (length == oldLength)
            weights[i] = i == position;
        else if (filter == tvkFilterAverage && scale > 1)
            weights[i] =
                std::max(0., std::min(i + 1., centre + scale / 2) - std::max(i + 0., centre - scale / 2));
        else if (filter == tvkFilterAverage)
            weights[i] = std::max(0., 1 - distance);
        // When shrinking, the filter is stretched by the scale so that no old pixel is skipped:
        // Lanczos with radius 3 at scale 2 reaches almost 6 old pixels to either side. When
        // enlarging it keeps its own width.
        for (const Filter& one : filters)
            if (one.number == filter && length != oldLength && distance / std::max(scale, 1.) < one.radius)
                weights[i] = one.weight(distance / std::max(scale, 1.));
        sum += weights[i];
    }
    // At the borders part of the filter falls outside the picture. Dividing by the sum of what is
    // left keeps a uniform area uniform.
    for (double& weight : weights)
        weight /= sum;
    return weights;
}

int componentAt(const TVK_BITMAP& bitmap, int x, int y, int c)
{
    const unsigned char* const row = tvkRow(&bitmap, y) + x * bitmap.BytePerPixel;
    return bitmap.BitsPerComponent > 8 ? reinterpret_cast<const uint16_t*>(row)[c] : row[c];
}

void setComponent(const TVK_BITMAP& bitmap, int x, int y, int c, int value)
{
    unsigned char* const row = tvkRow(&bitmap, y) + x * bitmap.BytePerPixel;
    if (bitmap.BitsPerComponent > 8)
        reinterpret_cast<uint16_t*>(row)[c] = uint16_t(value);
    else
        row[c] = (unsigned char)value;
}

int alphaOf(int type)
{
    return type == tvkTypeRgba || type == tvkTypeBgra   ? 3
           : type == tvkTypeAbgr || type == tvkTypeArgb ? 0
                                                        : -1;
}

// Works in two passes: for each new row the old rows are summed into one line, narrow, which is
// then summed across for each new column. Colours are multiplied by their alpha beforehand and
// divided by the summed alpha at the end, so hidden pixels lend no colour. A failed ASSERT leaves
// only this function, so callers must ask HasFatalFailure().
void expectTextbook(const TVK_BITMAP& from, const TVK_BITMAP& found, short filter)
{
    const int channels = from.ComponentsPerPixel, alpha = alphaOf(from.Type);
    const int most = (1 << from.BitsPerComponent) - 1;
    for (int y = 0; y < found.Height; ++y) {
        const std::vector<double> rows = weightsFor(filter, y, found.Height, from.Height);
        std::vector<std::array<double, 4>> narrow(from.Width);
        for (int j = 0; j < from.Height; ++j)
            for (int i = 0; i < from.Width && rows[j] != 0; ++i)
                for (int c = 0; c < channels; ++c)
                    narrow[i][c] += rows[j] * componentAt(from, i, j, c) *
                                    (alpha < 0 || c == alpha ? 1 : componentAt(from, i, j, alpha));
        for (int x = 0; x < found.Width; ++x) {
            const std::vector<double> columns = weightsFor(filter, x, found.Width, from.Width);
            std::array<double, 4> sums = {};
            for (int i = 0; i < from.Width; ++i)
                for (int c = 0; c < channels; ++c)
                    sums[c] += columns[i] * narrow[i][c];
            // At 8 bits, colours are not compared where alpha is below 255 / 32, about 8: dividing
            // by so little would magnify the rounding of the result.
            for (int c = 0; c < channels; ++c) {
                // The colour of what hardly shows may be any.
                if (alpha >= 0 && c != alpha && sums[alpha] < most / 32.)
                    continue;
                const double value = alpha < 0 || c == alpha ? sums[c] : sums[c] / sums[alpha];
                // Filters with negative lobes, such as Lanczos, overshoot at edges, so the exact
                // value is clamped to the range before the comparison. One level of difference is
                // allowed for rounding.
                ASSERT_NEAR(std::clamp(value, 0., double(most)), componentAt(found, x, y, c), 1)
                    << "filter " << filter << " type " << from.Type << " to " << found.Width << " x "
                    << found.Height << ", channel " << c << " at " << x << ", " << y;
            }
        }
    }
}

struct Size {
    int width, height, newWidth, newHeight;
};

const Size sizes[] = {{47, 33, 23, 16}, {64, 40, 32, 20}, {30, 21, 31, 64},
                      {5, 3, 17, 3},    {1, 1, 5, 2},     {300, 7, 2, 3}};

// The 12 bits of the last layout lie in 16-bit words, so its largest value is 4095 and not 65535.
const struct {
    int type, bits;
} layouts[] = {{tvkTypeGrey, 8}, {tvkTypeRgb, 8},  {tvkTypeCmyk, 8}, {tvkTypeBgra, 8},
               {tvkTypeArgb, 8}, {tvkTypeRgb, 16}, {tvkTypeRgba, 12}};

// Noise of all levels, or of the two ends alone, which asks most of sums and rounding.
void fillWithNoise(const TVK_BITMAP& bitmap, bool extreme)
{
    std::mt19937 random(1);
    const int most = (1 << bitmap.BitsPerComponent) - 1;
    for (int y = 0; y < bitmap.Height; ++y)
        for (int x = 0; x < bitmap.Width; ++x)
            for (int c = 0; c < bitmap.ComponentsPerPixel; ++c)
                setComponent(bitmap, x, y, c,
                             extreme ? int(random() & 1) * most : int(random() % (most + 1)));
}

TEST(Resample, AgreesWithTheTextbook)
{
    std::vector<short> numbers = {tvkFilterAverage};
    for (const Filter& filter : filters)
        numbers.push_back(filter.number);
    for (const Size& size : sizes)
        for (const auto& layout : layouts)
            for (const bool extreme : {false, true}) {
                Picture from;
                ASSERT_TRUE(tvkAllockEx(&from, layout.type, 1, size.width, size.height, layout.bits));
                from.BitsPerComponent = uint16_t(layout.bits);
                fillWithNoise(from, extreme);
                for (const short filter : numbers) {
                    Picture to;
                    ASSERT_EQ(tvkOk, tvkResize(&from, &to, size.newWidth, size.newHeight, filter));
                    ASSERT_EQ(size.newWidth, to.Width);
                    ASSERT_EQ(size.newHeight, to.Height);
                    ASSERT_EQ(from.Type, to.Type);
                    expectTextbook(from, to, filter);
                    // Without this, the loops would go on after a failure inside expectTextbook.
                    if (HasFatalFailure())
                        return;
                }
            }
}

TEST(Resample, UniformPicturesStayUniform)
{
    // Alpha is 201 as well, so each byte of the result must be 201. Widths run from 1 to 196 while
    // heights fall from 199 to 4, which also mixes shrinking in one direction with enlarging in
    // the other.
    for (const int type : {tvkTypeGrey, tvkTypeRgb, tvkTypeRgba})
        for (short filter = 0; filter <= tvkFilterLanczos2; ++filter)
            for (int width = 1; width < 200; width += 13) {
                Picture from, to;
                ASSERT_TRUE(tvkAllock(&from, type, 1, 61, 45));
                memset(from.Data, 201, size_t(from.BytesPerLine) * from.Height);
                ASSERT_EQ(tvkOk, tvkResize(&from, &to, width, 200 - width, filter));
                for (int i = 0; i < to.BytesPerLine * to.Height; ++i)
                    ASSERT_EQ(201, to.Data[i])
                        << "filter " << filter << " type " << type << " width " << width;
            }
}

TEST(Resample, AllProcessorsGiveTheSamePixels)
{
    if (!resampleAvx2())
        GTEST_SKIP();
    for (const int type : {tvkTypeGrey, tvkTypeRgb, tvkTypeCmyk})
        for (const Size& size : sizes) {
            Picture from;
            ASSERT_TRUE(tvkAllock(&from, type, 1, size.width, size.height));
            fillWithNoise(from, true);
            ByteResampler one(from, size.newWidth, size.newHeight, tvkFilterLanczos, 1, resamplePortable);
            ByteResampler other(from, size.newWidth, size.newHeight, tvkFilterLanczos, 1, *resampleAvx2());
            std::vector<uint8_t> expected(size.newWidth * from.BytePerPixel), found(expected);
            for (int y = 0; y < size.newHeight; ++y) {
                one.makeRow(0, y, expected.data());
                other.makeRow(0, y, found.data());
                ASSERT_EQ(expected, found) << "type " << type << " row " << y;
            }
        }
}

TEST(Resample, SeveralThreadsGiveTheSamePicture)
{
    Picture from, expected, found;
    ASSERT_TRUE(tvkAllock(&from, tvkTypeRgb, 1, 2500, 1700));
    fillWithNoise(from, false);
    const int threads = tvkGetOmpMaxThread();
    tvkSetOmpMaxThread(1);
    ASSERT_EQ(tvkOk, tvkResize(&from, &expected, 901, 603, tvkFilterLanczos));
    tvkSetOmpMaxThread(3);
    ASSERT_EQ(tvkOk, tvkResize(&from, &found, 901, 603, tvkFilterLanczos));
    tvkSetOmpMaxThread(threads);
    // The result must not depend on how many threads share the work, so the tolerance is 0.
    EXPECT_EQ("", difference(expected, found, 0));
}

TEST(Resample, ColoursCountAsMuchAsTheirAlpha)
{
    Picture bitmap;
    ASSERT_TRUE(tvkAllock(&bitmap, tvkTypeRgba, 1, 8, 2));
    for (int x = 0; x < 8; ++x)
        for (int y = 0; y < 2; ++y) {
            setComponent(bitmap, x, y, x < 3 ? 0 : 1, 200);  // red, then green that nobody sees
            setComponent(bitmap, x, y, 3, x < 3 ? 255 : 0);
        }
    // Without a target the picture itself is replaced. Each new pixel averages two columns: new
    // pixel 1 takes column 2, opaque red, and column 3, clear green, which gives pure red with
    // alpha 127.5, rounded to 128. New pixel 3 has only clear columns, where the alpha weights add
    // up to 0, so its colour has to come from a plain average.
    ASSERT_EQ(tvkOk, tvkResize(&bitmap, nullptr, 4, 1, tvkFilterAverage));
    EXPECT_EQ((Colour{200, 0, 0, 255}), colourAt(bitmap, 0, 0));
    EXPECT_EQ((Colour{200, 0, 0, 128}), colourAt(bitmap, 1, 0));
    EXPECT_EQ((Colour{0, 200, 0, 0}), colourAt(bitmap, 3, 0))
        << "still there when somebody removes the alpha";
}

TEST(Resample, TypesThatCannotBeAveragedAreConvertedFirst)
{
    // With transparent set, the result needs alpha and becomes RGBA. On palettes the filter
    // numbers 1 and 99 are expected to pick single pixels just as tvkFilterNearest does.
    const struct {
        int type;
        short filter;
        int newType;
        int transparent = -1;
    } cases[] = {{tvkTypeBit, tvkFilterNearest, tvkTypeBit},
                 {tvkTypePalette, tvkFilterNearest, tvkTypePalette},
                 {tvkTypePalette, 1, tvkTypePalette},
                 {tvkTypePalette, 99, tvkTypePalette},
                 {tvkTypePalette, tvkFilterLanczos, tvkTypeRgb},
                 {tvkTypeBit, tvkFilterAverage, tvkTypeGrey},
                 {tvkTypeBit, tvkFilterAverage, tvkTypeRgba, 1},
                 {tvkTypeGrey, tvkFilterLanczos, tvkTypeRgba, 0}};
    for (const auto& one : cases) {
        Picture from, to;
        paint(&from, one.type, 90, 60);
        from.transparent(one.transparent);
        ASSERT_EQ(tvkOk, tvkResize(&from, &to, 30, 20, one.filter));
        EXPECT_EQ(one.newType, to.Type);
        EXPECT_EQ(300, to.Xdpi);
        // Pixels are picked, not averaged, only where the type is kept. At a third of the size,
        // new x takes the middle of its three old columns, 3 * x + 1, and new row 10 takes old row
        // 31.
        for (int x = 0; x < 30 && one.newType == one.type; ++x)
            ASSERT_EQ(colourAt(from, 3 * x + 1, 31), colourAt(to, x, 10)) << "type " << one.type;
    }
}

TEST(Resample, TranslucentPalettesStayTranslucent)
{
    Picture from, to;
    ASSERT_TRUE(tvkAllock(&from, tvkTypePalette, 1, 9, 4));
    from.ColorMap[0] = 200;
    // The colour map holds planes of 256 entries, so this is the alpha of entry 0, announced by
    // the flag below. The pixels are left at index 0.
    from.ColorMap[3 * 256] = 100;
    from.ColorMap[tvkColorMapHasAlpha] = 1;
    ASSERT_EQ(tvkOk, tvkResize(&from, &to, 3, 2, tvkFilterLanczos));
    EXPECT_EQ((Colour{200, 0, 0, 100}), colourAt(to, 1, 1));
}

TEST(Resample, OneBitPicturesInRgbBecomeSoft)
{
    Picture from, to;
    ASSERT_TRUE(tvkAllock(&from, tvkTypeBit, 1, 9, 4));
    // White in the first of nine columns gives new pixel 0 two white pixels out of 3 x 2, and 255
    // / 3 is 85.
    for (int y = 0; y < 4; ++y)
        tvkSetBitAtBuffer(tvkRow(&from, y), 0);
    ASSERT_EQ(tvkOk, tvkResizeInRGB(&from, &to, 3, 2, nullptr, nullptr));
    EXPECT_EQ(tvkTypeRgb, to.Type);
    EXPECT_EQ((Colour{85, 85, 85, 255}), colourAt(to, 0, 0));
    EXPECT_EQ((Colour{0, 0, 0, 255}), colourAt(to, 2, 1));

    // The callback returns 1 to end the work. The picture, which is its own target here, must then
    // still have its old type.
    const auto stop = [](int, int, void*) { return 1; };
    EXPECT_EQ(tvkStopped, tvkResizeInRGB(&from, nullptr, 3, 2, stop, nullptr));
    EXPECT_EQ(tvkTypeBit, from.Type);
}

TEST(Resample, RefusalsLeaveThePicture)
{
    // At 3 bytes per pixel, 1 << 30 columns need 3221225472 bytes a line, more than an int can
    // hold.
    const struct {
        int width, height;
        short code;
    } cases[] = {{0, 10, tvkUnsuitable},
                 {10, -1, tvkUnsuitable},
                 {1 << 30, 1, tvkNoMemory},
                 {1 << 20, 1 << 20, tvkNoMemory}};
    for (const auto& one : cases)
        for (const short filter : {tvkFilterNearest, tvkFilterLanczos}) {
            Picture bitmap;
            paint(&bitmap, tvkTypeRgb, 7, 5);
            EXPECT_EQ(one.code, tvkResize(&bitmap, nullptr, one.width, one.height, filter));
            Picture expected;
            paint(&expected, tvkTypeRgb, 7, 5);
            EXPECT_EQ("", difference(expected, bitmap, 0));
        }
}

}  // namespace
