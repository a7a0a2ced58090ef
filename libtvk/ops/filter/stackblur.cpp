// Stack blur: a triangular kernel, computed with running sums, so the time does not depend on the radius.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "libtvk/api/filter.h"
#include "libtvk/core/fast.h"
#include "libtvk/ops/frame/premultiply.h"
#include "libtvk/ops/frame/window.h"

namespace {

const int largestRadius = 254;
// A cell takes 16 pixels of 4 bytes, or 21 of 3 bytes with one byte left over.
const int cellSize = 64;  // bytes

// A line of cells, whose bytes are blurred side by side along the line.
class Line {
public:
    // m_blurred takes its size from m_bytes, so m_bytes has to stay declared before it.
    explicit Line(int count) : m_count(count), m_bytes(size_t(count) * cellSize), m_blurred(m_bytes.size()) {}

    uint8_t* cell(int i) { return &m_bytes[size_t(i) * cellSize]; }
    const uint8_t* blurred(int i) const { return &m_blurred[size_t(i) * cellSize]; }
    void blur(int radius);

private:
    // Accepts any index: beyond the ends, the first or last cell is repeated, so windows wider
    // than the line work too.
    const uint8_t* at(int i) const { return &m_bytes[size_t(std::clamp(i, 0, m_count - 1)) * cellSize]; }

    int m_count;
    std::vector<uint8_t> m_bytes, m_blurred;
};

// For a window centred on cell i, ahead covers cells i + 1 to i + radius + 1, and behind covers i
// - radius to i. Moving the centre by one raises the weight of the former by 1 and lowers that of
// the latter by 1.
struct Sums {
    int all[cellSize] = {};    // weighted sum of the window
    int ahead[cellSize] = {};  // sum of the values whose weight grows with the next step
    int behind[cellSize] = {};
};

TVK_FAST
void add(int* sums, const uint8_t* cell, int weight)
{
    for (int i = 0; i < cellSize; ++i)
        sums[i] += weight * cell[i];
}

// Writes the current mean and advances to the next cell.
TVK_FAST
void step(Sums& sums, const uint8_t* entering, const uint8_t* next, const uint8_t* leaving, float factor,
          uint8_t* out)
{
    for (int i = 0; i < cellSize; ++i) {
        out[i] = uint8_t(float(sums.all[i]) * factor + 0.5f);
        // This has to use ahead and behind as they were for the current cell, so it comes before
        // their own updates.
        sums.all[i] += sums.ahead[i] - sums.behind[i];
        sums.ahead[i] += entering[i] - next[i];
        sums.behind[i] += next[i] - leaving[i];
    }
}

void Line::blur(int radius)
{
    Sums sums;
    // For radius 2 the weights are 1, 2, 3, 2, 1. They add up to 9, or (radius + 1) squared, which
    // is the divisor below.
    for (int i = -radius; i <= radius; ++i)
        add(sums.all, at(i), radius + 1 - std::abs(i));
    for (int i = 0; i <= radius; ++i) {
        add(sums.ahead, at(i + 1), 1);
        add(sums.behind, at(-i), 1);
    }
    // At the largest radius the sum reaches at most 255 * 255 * 255 = 16,581,375, below 2^24, so
    // it converts to float exactly.
    const float factor = 1.0f / float((radius + 1) * (radius + 1));
    for (int i = 0; i < m_count; ++i)
        step(sums, at(i + radius + 2), at(i + 1), at(i - radius), factor, &m_blurred[size_t(i) * cellSize]);
}

// The index of the alpha byte within a pixel, or -1 if the type has no alpha.
int alphaOf(const TVK_BITMAP& picture)
{
    if (!(picture.Type & tvkAlphaTypes))
        return -1;
    return picture.Type == tvkTypeArgb || picture.Type == tvkTypeAbgr ? 0 : 3;
}

// Each cell holds one pixel from each of several rows.
void blurRows(const TVK_BITMAP& from, int radius, TVK_BITMAP& to)
{
    const int size = from.BytePerPixel, atOnce = cellSize / size, alpha = alphaOf(from);
    Line line(from.Width);
    std::vector<uint8_t> weighted(size_t(from.Width) * size_t(size));
    for (int top = 0; top < from.Height; top += atOnce) {
        const int rows = std::min(atOnce, from.Height - top);
        for (int i = 0; i < rows; ++i) {
            // Premultiplies a copy, because the source must stay unchanged.
            memcpy(weighted.data(), tvkRow(&from, top + i), weighted.size());
            if (alpha >= 0)
                tvkPremultiply(weighted.data(), alpha, from.Width);
            for (int x = 0; x < from.Width; ++x)
                memcpy(line.cell(x) + i * size, &weighted[size_t(x) * size_t(size)], size_t(size));
        }
        // In a last batch of fewer rows, the cells still hold bytes of earlier rows. They are
        // blurred as well but not copied out.
        line.blur(radius);
        for (int i = 0; i < rows; ++i)
            for (int x = 0; x < from.Width; ++x)
                memcpy(tvkRow(&to, top + i) + ptrdiff_t(x) * size, line.blurred(x) + i * size, size_t(size));
    }
}

// Each cell holds consecutive bytes of one row.
void blurColumns(TVK_BITMAP& picture, int radius)
{
    const int rowBytes = picture.Width * picture.BytePerPixel;
    Line line(picture.Height);
    for (int start = 0; start < rowBytes; start += cellSize) {
        const size_t bytes = size_t(std::min(cellSize, rowBytes - start));
        // The whole strip is read before any of it is written back, so the picture can be blurred
        // in place.
        for (int y = 0; y < picture.Height; ++y)
            memcpy(line.cell(y), tvkRow(&picture, y) + start, bytes);
        line.blur(radius);
        for (int y = 0; y < picture.Height; ++y)
            memcpy(tvkRow(&picture, y) + start, line.blurred(y), bytes);
    }
}

}  // namespace

short tvkStackBlur(TVK_BITMAP* from, TVK_BITMAP* to, int radius)
{
    const int inRange = std::clamp(radius, 1, largestRadius);
    const auto redraw = [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area&) {
        // The row pass leaves premultiplied colours in result, and the column pass needs them that
        // way. Only after both may alpha be divided out again.
        blurRows(source, inRange, result);
        blurColumns(result, inRange);
        const uint8_t hidden[4] = {};
        const int alpha = alphaOf(result);
        for (int y = 0; y < result.Height && alpha >= 0; ++y)
            tvkUnpremultiply(tvkRow(&result, y), alpha, result.Width, hidden);
    };
    return tvkRedraw(from, to, nullptr, Pixels::Colours, redraw);
}
