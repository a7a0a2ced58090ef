// Filters with a window of any size, against their definitions worked out byte by byte.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "libtvk/api/filter.h"
#include "tests/operations/cases.h"

namespace {

typedef short (*Filter)(TVK_BITMAP*, TVK_BITMAP*, const int*, int size);

// Binds the size, so that a filter fits the table's form of source, result and rectangle.
Run sized(Filter filter, int size)
{
    return [=](auto... pictures) { return filter(pictures..., size); };
}

// Maximum works on each channel by itself: 200, 0, 9 and 10, 50, 9 give 200, 50, 9, a colour that
// neither palette entry has, so the result is RGB.
const OperationRows rows(
    {
        {"gaussian blur", sized(tvkBlurGaussian, 4), TakesRectangle, tvkTypeBit},
        {"maximum", sized(tvkMaximum, 3), TakesRectangle, tvkTypeBit},
        {"median box", sized(tvkMedianBox, 2), TakesRectangle, tvkTypeBit},
        {"reduce noise", tvkReduceNoise, TakesRectangle, tvkTypeBit},
    },
    {
        {"white stays white", sized(tvkBlurGaussian, 25), Picture(tvkTypeRgb, {{255, 1, 0, 255, 1, 0}}),
         Picture(tvkTypeRgb, {{255, 1, 0, 255, 1, 0}})},
        {"reduce noise", tvkReduceNoise, Picture(tvkTypeGrey, {{0, 0, 0, 0}, {0, 255, 0, 0}, {0, 0, 0, 0}}),
         Picture(tvkTypeGrey, {{0, 51, 0, 0}, {51, 119, 51, 0}, {0, 51, 0, 0}})},
        {"colours are ranked, not indexes", sized(tvkMaximum, 3),
         Picture(tvkTypePalette, {{0, 1}}).colours({{200, 0, 9}, {10, 50, 9}}),
         Picture(tvkTypeRgb, {{200, 50, 9, 200, 50, 9}})},
    });

struct Tap {
    int across, down, value;  // from the pixel
};
typedef std::vector<Tap> Window;

// Rank 0 is the smallest value and size - 1 the largest. With an even number of values, size / 2
// takes the upper of the two in the middle. The values are copied because nth_element reorders
// them.
int ranked(const Window& window, size_t rank)
{
    std::vector<int> values;
    for (const Tap& tap : window)
        values.push_back(tap.value);
    std::nth_element(values.begin(), values.begin() + long(rank), values.end());
    return values[rank];
}

// The number of taps equals the square of the size, so the weight would fall to 1 / 255 at a
// distance of one size. With size 5, a tap two pixels away weighs 255 ^ (-4 / 25), about 0.41.
// This holds only for a full square window.
double gaussian(const Window& window)
{
    double sum = 0, weights = 0;
    for (const Tap& tap : window) {
        const double weight =
            std::pow(255, -double(tap.across * tap.across + tap.down * tap.down) / double(window.size()));
        sum += weight * tap.value;
        weights += weight;
    }
    return sum / weights;
}

// The centre row and column share one tap, which leaves 2 * size - 1 values. That is always odd,
// so the middle one is unambiguous.
double crossMedian(const Window& window)
{
    Window cross;
    std::copy_if(window.begin(), window.end(), std::back_inserter(cross),
                 [](const Tap& tap) { return !tap.across || !tap.down; });
    return ranked(cross, cross.size() / 2);
}

// Ranks must match exactly; the weighted mean has a tolerance for rounding.
const struct {
    const char* name;
    Filter filter;
    double (*definition)(const Window&);
    int largest;
    double tolerance;
} definitions[] = {
    {"gaussian", tvkBlurGaussian, gaussian, 25, 0.6},
    {"maximum", tvkMaximum, [](const Window& all) -> double { return ranked(all, all.size() - 1); }, 15, 0},
    {"minimum", tvkMinimum, [](const Window& all) -> double { return ranked(all, 0); }, 15, 0},
    {"box", tvkMedianBox, [](const Window& all) -> double { return ranked(all, all.size() / 2); }, 15, 0},
    {"cross", tvkMedianCross, crossMedian, 15, 0},
};

// The byte offset gives the pixel (byte / 3) and the channel (byte % 3). Even sizes reach one
// pixel further left and up: size 2 covers -1 and 0. Outside the picture the nearest edge pixel is
// repeated.
Window windowAt(const Picture& picture, int byte, int y, int size)
{
    Window window;
    for (int down = -(size / 2); down < size - size / 2; ++down)
        for (int across = -(size / 2); across < size - size / 2; ++across) {
            const int x = std::clamp(byte / 3 + across, 0, picture.Width - 1);
            window.push_back(
                {across, down,
                 tvkRow(&picture, std::clamp(y + down, 0, picture.Height - 1))[3 * x + byte % 3]});
        }
    return window;
}

TEST(WindowFilters, FollowTheirDefinitions)
{
    const int width = 700, height = 5;  // wider than what the filters take at once
    Numbers bytes(height, std::vector<int>(3 * width));
    // The default seed gives the same bytes on every run, so a failure can be repeated.
    std::mt19937 random;
    for (auto& row : bytes)
        std::generate(row.begin(), row.end(), [&] { return int(random() % 256); });
    Picture source(tvkTypeRgb, bytes);

    for (const auto& row : definitions) {
        Picture refused;
        EXPECT_EQ(row.filter(&source, &refused, nullptr, 1), tvkUnsuitable);
        EXPECT_EQ(row.filter(&source, &refused, nullptr, row.largest + 1), tvkUnsuitable);
        for (const int size : {2, 3, 5, 6, 9, 10, row.largest}) {
            Picture result;
            ASSERT_EQ(row.filter(&source, &result, nullptr, size), tvkOk);
            // Takes each byte of the first three pixels and near the right end, where windows are
            // clamped, and every 17th between. As 17 shares no factor with 3 or 5, these steps
            // pass through all channels and rows.
            for (int byte = 0; byte < 3 * width; byte += byte < 9 || byte > 2030 ? 1 : 17) {
                const int y = byte % height;
                ASSERT_NEAR(tvkRow(&result, y)[byte], row.definition(windowAt(source, byte, y, size)),
                            row.tolerance)
                    << row.name << ' ' << size << ", byte " << byte;
            }
        }
    }
}

}  // namespace
