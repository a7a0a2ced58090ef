// Oil painting. Each column has a histogram of the rows around the present one, and the window's histogram
// slides along by adding one column and taking one away: the time does not depend on the radius.
#include <vector>

#include "libtvk/api/distort.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/distort/displace.h"
#include "libtvk/ops/frame/rows.h"

namespace {

const int largestRadius = 127;  // a column's counts are bytes
const int stripWidth = 256;     // this many column histograms fit in the CPU cache

// Part of a row of the result. The window of pixel x is columns[x + 1] to columns[x + span].
template <class Column>
struct Stretch {
    const Column* columns;
    int span, width, step;
    const uint8_t* in;
    uint8_t* out;
};

// Calls count(column, pixel, 1 or -1) as pixels enter and leave, and paint(stretch) for all of the area. The
// window reaches beyond the area above and to the left only.
template <class Column, class Count, class Paint>
void slideWindow(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, int radius,
                 const Count& count, const Paint& paint)
{
    const int span = 2 * radius + 1, step = source.BytePerPixel, firstRow = -std::min(radius, area.y);
    std::vector<Column> columns;
    for (int left = 0; left < area.width; left += stripWidth) {
        const int width = std::min(stripWidth, area.width - left);
        const int first = std::max(left - radius, -area.x), end = std::min(left + width + radius, area.width);
        columns.assign(size_t(width + span), {});
        const auto countRow = [&](int y, int change) {
            if (y < firstRow || y >= area.height)
                return;
            const uint8_t* pixel = tvkPixelAt(source, area, {first, y});
            Column* column = &columns[size_t(first - left + radius + 1)];
            for (int x = first; x < end; ++x, pixel += step)
                count(*column++, pixel, change);
        };
        for (int y = -radius; y < radius; ++y)
            countRow(y, 1);
        for (int y = 0; y < area.height; ++y) {
            countRow(y + radius, 1);
            paint(Stretch<Column>{columns.data(), span, width, step, tvkPixelAt(source, area, {left, y}),
                                  tvkPixelAt(result, area, {left, y})});
            countRow(y - radius, -1);
        }
    }
}

template <class Column>
struct WindowCounts {
    static const size_t bins = sizeof Column::counts;
    uint16_t counts[bins] = {};

    explicit WindowCounts(const Stretch<Column>& stretch)
    {
        for (int x = 1; x < stretch.span; ++x)
            move(stretch.columns[x], stretch.columns[0]);
    }

    // Returns the highest count.
    uint16_t move(const Column& entering, const Column& leaving)
    {
        uint16_t most = 0;
#pragma GCC unroll 1  // unrolled first, it would not be vectorised
        for (size_t i = 0; i < bins; ++i) {
            counts[i] = uint16_t(counts[i] + entering.counts[i] - leaving.counts[i]);
            most = std::max(most, counts[i]);
        }
        return most;
    }
};

struct LevelColumn {
    uint8_t counts[256];
};

// Of equally frequent levels the one nearest to the pixel's own wins, which neither darkens nor brightens.
TVK_FAST __attribute__((flatten)) void paintLevels(const Stretch<LevelColumn> stretch, int channel)
{
    WindowCounts<LevelColumn> window(stretch);
    for (int x = 0; x < stretch.width; ++x) {
        const uint16_t most = window.move(stretch.columns[x + stretch.span], stretch.columns[x]);
        const int at = x * stretch.step + channel;
        int below = stretch.in[at], above = below;
        while (window.counts[below] != most && window.counts[above] != most) {
            below = std::max(below - 1, 0);
            above = std::min(above + 1, 255);
        }
        stretch.out[at] = uint8_t(window.counts[below] == most ? below : above);
    }
}

const int brightestBand = 50;

struct BandColumn {
    uint8_t counts[64];  // padded to a whole number of SIMD vectors
    uint16_t sums[brightestBand + 1][4];
};

TVK_FAST __attribute__((flatten)) void paintBands(const Stretch<BandColumn> stretch)
{
    WindowCounts<BandColumn> window(stretch);
    int lastBand = -1;
    std::array<uint32_t, 4> sums = {};
    for (int x = 0; x < stretch.width; ++x) {
        const BandColumn* const leaving = stretch.columns + x;
        const uint16_t most = window.move(leaving[stretch.span], *leaving);
        const int band = int(std::find(window.counts, std::end(window.counts), most) - window.counts);
        if (band == lastBand) {
            for (size_t i = 0; i < 4; ++i)
                sums[i] += uint32_t(leaving[stretch.span].sums[band][i] - leaving->sums[band][i]);
        } else {
            sums = {};
            for (int column = 1; column <= stretch.span; ++column)
                for (size_t i = 0; i < 4; ++i)
                    sums[i] += leaving[column].sums[band][i];
        }
        lastBand = band;
        for (int i = 0; i < stretch.step; ++i)
            stretch.out[x * stretch.step + i] = uint8_t(sums[size_t(i)] / most);
    }
}

void takeFrequentLevels(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, int radius)
{
    for (int channel = 0; channel < source.BytePerPixel; ++channel)
        slideWindow<LevelColumn>(
            source, result, area, radius,
            [=](LevelColumn& column, const uint8_t* pixel, int change) {
                column.counts[pixel[channel]] += change;
            },
            [=](const Stretch<LevelColumn>& stretch) { paintLevels(stretch, channel); });
}

void takeFrequentBands(const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area, int radius)
{
    int red, green, blue, alpha;
    GetComponentIndex(&source, &red, &green, &blue, &alpha);
    const int step = source.BytePerPixel;
    const auto count = [=](BandColumn& column, const uint8_t* pixel, int change) {
        const int band = brightestBand * tvkLuminance({pixel[red], pixel[green], pixel[blue], 0}) / 255;
        column.counts[band] += change;
        for (int i = 0; i < step; ++i)
            column.sums[band][i] += change * pixel[i];
    };
    slideWindow<BandColumn>(source, result, area, radius, count, paintBands);
}

short paintInOil(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius,
                 decltype(takeFrequentLevels) paint)
{
    if (radius < 0 || radius > largestRadius)
        return tvkUnsuitable;
    if (radius == 0)
        return tvkChange(from, to, rect, Pixels::Bytes, [](TVK_BITMAP&, const Area&) {});
    return tvkRedraw(from, to, rect, Pixels::Colours,
                     [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
                         paint(source, result, area, radius);
                     });
}

}  // namespace

short tvkOil(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius)
{
    return paintInOil(from, to, rect, radius, takeFrequentLevels);
}

short tvkOil2(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int radius)
{
    return paintInOil(from, to, rect, radius, takeFrequentBands);
}
