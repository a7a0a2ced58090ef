// Demosaicing by a variable number of gradients, for any pattern: of the eight directions around a pixel,
// those in which the bilinear picture changes least give its colour differences.
//
// Pixels at the same place of the pattern need the same steps. So the rows are sorted by that place, and each
// step runs over all such pixels of a row at once.
#include <vector>

#include "libtvk/core/fast.h"
#include "libtvk/raw/raw.h"

namespace {

// Two cells whose difference, if they have the same colour, adds to the gradients of some directions.
struct Term {
    // Offsets of the two cells from the pixel being filled in. A shift of 1 makes their difference
    // count twice.
    int y1, x1, y2, x2, shift;
    // Digits that index both compass and Batch::gradients: "04" adds to up-left and down-right.
    const char* directions;
};

// clang-format off
const Term terms[64] = {
    {-2, -2, 0, -1, 0, "0"},   {-2, -2, 0, 0, 1, "0"},    {-2, -1, -1, 0, 0, "0"},   {-2, -1, 0, -1, 0, "1"},
    {-2, -1, 0, 0, 0, "01"},   {-2, -1, 0, 1, 1, "0"},    {-2, 0, 0, -1, 0, "12"},   {-2, 0, 0, 0, 1, "1"},
    {-2, 0, 0, 1, 0, "01"},    {-2, 1, -1, 0, 0, "2"},    {-2, 1, 0, -1, 1, "2"},    {-2, 1, 0, 0, 0, "12"},
    {-2, 1, 0, 1, 0, "1"},     {-2, 2, 0, 0, 1, "2"},     {-2, 2, 0, 1, 0, "2"},     {-1, -2, -1, 0, 0, "7"},
    {-1, -2, 0, -1, 0, "0"},   {-1, -2, 1, -1, 0, "0"},   {-1, -2, 1, 0, 1, "0"},    {-1, -1, -1, 1, 0, "37"},
    {-1, -1, 1, -2, 0, "6"},   {-1, -1, 1, -1, 0, "15"},  {-1, -1, 1, 0, 0, "0145"}, {-1, -1, 1, 1, 1, "04"},
    {-1, 0, -1, 2, 0, "3"},    {-1, 0, 0, -1, 0, "26"},   {-1, 0, 0, 1, 0, "04"},    {-1, 0, 1, -2, 1, "6"},
    {-1, 0, 1, -1, 0, "1256"}, {-1, 0, 1, 0, 1, "15"},    {-1, 0, 1, 1, 0, "0145"},  {-1, 0, 1, 2, 1, "4"},
    {-1, 1, 1, -1, 1, "26"},   {-1, 1, 1, 0, 0, "1256"},  {-1, 1, 1, 1, 0, "15"},    {-1, 1, 1, 2, 0, "4"},
    {-1, 2, 0, 1, 0, "2"},     {-1, 2, 1, 0, 1, "2"},     {-1, 2, 1, 1, 0, "2"},     {0, -2, 0, 0, 1, "7"},
    {0, -1, 0, 1, 1, "37"},    {0, -1, 1, -2, 0, "6"},    {0, -1, 1, 0, 0, "04"},    {0, -1, 2, -2, 0, "6"},
    {0, -1, 2, -1, 0, "5"},    {0, -1, 2, 0, 0, "45"},    {0, -1, 2, 1, 1, "4"},     {0, 0, 0, 2, 1, "3"},
    {0, 0, 2, -2, 1, "6"},     {0, 0, 2, -1, 0, "56"},    {0, 0, 2, 0, 1, "5"},      {0, 0, 2, 1, 0, "45"},
    {0, 0, 2, 2, 1, "4"},      {0, 1, 1, 0, 0, "26"},     {0, 1, 1, 2, 0, "4"},      {0, 1, 2, -1, 1, "6"},
    {0, 1, 2, 0, 0, "56"},     {0, 1, 2, 1, 0, "5"},      {0, 1, 2, 2, 0, "4"},      {1, -2, 1, 0, 0, "7"},
    {1, -1, 1, 1, 0, "37"},    {1, 0, 1, 2, 0, "3"},      {1, 0, 2, -1, 0, "6"},     {1, 0, 2, 1, 0, "4"},
};
// clang-format on

const struct {
    // Clockwise from the upper left. The digits in terms refer to this order, so neither can be
    // changed without the other.
    int y, x;
} compass[8] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}};

// No offset in terms, nor two steps along compass, goes beyond this, so the current row and two on
// either side are enough.
const int reach = 2, windowRows = 2 * reach + 1;
const int batch = 256;  // pixels at once

// A copy of the bilinear values around the current row, unaffected by the results written back.
class Window {
public:
    Window(RAW& raw, int period)
        : m_raw(raw),
          m_period(period),
          m_length(raw.width / period + 1),
          m_values(size_t(windowRows) * 4 * period * m_length)
    {
    }

    // The row takes the slot of the one five above it. It has to be loaded before results are
    // written to it, or gradients would be taken from finished pixels.
    void load(int row)
    {
        const RawPixel* const pixels = m_raw.image_row(row);
        for (int c = 0; c < 4; ++c) {
            for (int first = 0; first < m_period; ++first) {
                uint16_t* value = at(row, first, c);
                for (int col = first; col < m_raw.width; col += m_period)
                    *value++ = pixels[col][c];
            }
        }
    }
    // The value of this pixel, then those of every period'th one to its right.
    uint16_t* at(int row, int col, int channel)
    {
        // Runs are ordered by row slot, channel and place in the period. With period 2, row 6,
        // column 7 and channel 1 give the fourth value of run (1 * 4 + 1) * 2 + 1 = 11. Neither
        // row nor column may be negative.
        return &m_values[size_t((row % windowRows * 4 + channel) * m_period + col % m_period) * m_length +
                         col / m_period];
    }

private:
    RAW& m_raw;
    const int m_period, m_length;
    std::vector<uint16_t> m_values;
};

struct Batch {
    int gradients[8][batch];  // later all bits set where the direction counts
    int sums[4][batch];
    int counts[batch];  // of the directions; 0 where the picture is flat
};

TVK_FAST void addDifferences(int* __restrict gradient, const uint16_t* one, const uint16_t* other, int shift,
                             int count)
{
    for (int i = 0; i < count; ++i)
        gradient[i] += abs(one[i] - other[i]) << shift;
}

// A direction counts if its gradient is at most the least plus half the greatest: with extremes of
// 10 and 80 the limit is 50. The least one meets it, so the count is at least 1 unless the picture
// is flat.
TVK_FAST void chooseDirections(Batch& work, int count)
{
    for (int i = 0; i < count; ++i) {
        int least = work.gradients[0][i], most = least, chosen = 0;
        for (int d = 1; d < 8; ++d) {
            least = std::min(least, work.gradients[d][i]);
            most = std::max(most, work.gradients[d][i]);
        }
        for (int d = 0; d < 8; ++d) {
            // The negative of the comparison is a mask of all bits or none; subtracting it below
            // raises the number of chosen directions by one.
            work.gradients[d][i] = -(work.gradients[d][i] <= least + (most >> 1));
            chosen -= work.gradients[d][i];
        }
        work.counts[i] = most > 0 ? chosen : 0;
    }
}

// The mask drops the mean where the direction does not count, without a branch. Passing the same
// values twice adds them unchanged.
TVK_FAST void addMeans(int* __restrict sum, const int* chosen, const uint16_t* one, const uint16_t* other,
                       int count)
{
    for (int i = 0; i < count; ++i)
        sum[i] += (one[i] + other[i]) >> 1 & chosen[i];
}

void measureGradients(const RAW& raw, Window& window, int row, int col, int count, Batch& work)
{
    for (const Term& term : terms) {
        // The colours found for the first pixel hold for the whole batch, since its pixels lie
        // whole periods apart.
        const int colour = raw.fcol(row + term.y1, col + term.x1);
        if (raw.fcol(row + term.y2, col + term.x2) != colour)
            continue;
        // Pairs lying diagonally to each other are left out at a distance of one cell, or of two
        // if their colour is that of the cells to the right and below. So the greens beside a red
        // Bayer cell are still compared over one diagonal step.
        const int diagonal = raw.fcol(row, col + 1) == colour && raw.fcol(row + 1, col) == colour ? 2 : 1;
        if (abs(term.y1 - term.y2) == diagonal && abs(term.x1 - term.x2) == diagonal)
            continue;
        const uint16_t* const one = window.at(row + term.y1, col + term.x1, colour);
        const uint16_t* const other = window.at(row + term.y2, col + term.x2, colour);
        for (const char* direction = term.directions; *direction; ++direction)
            addDifferences(work.gradients[*direction - '0'], one, other, term.shift, count);
    }
}

void interpolateBatch(RAW& raw, Window& window, int row, int col, int period, int count)
{
    Batch work = {};
    measureGradients(raw, window, row, col, count, work);
    chooseDirections(work, count);

    const int own = raw.fcol(row, col);
    const uint16_t* const measured = window.at(row, col, own);
    for (int d = 0; d < 8; ++d) {
        const int y = compass[d].y, x = compass[d].x;
        // Where the next cell has another colour but the one behind it this pixel's own, the mean
        // of the two measured values replaces the bilinear one between them.
        const bool ownBehind = raw.fcol(row + y, col + x) != own && raw.fcol(row + 2 * y, col + 2 * x) == own;
        for (int c = 0; c < raw.colors; ++c) {
            const uint16_t* const neighbour = window.at(row + y, col + x, c);
            if (c == own && ownBehind)
                addMeans(work.sums[c], work.gradients[d], measured, window.at(row + 2 * y, col + 2 * x, c),
                         count);
            else
                addMeans(work.sums[c], work.gradients[d], neighbour, neighbour, count);
        }
    }

    RawPixel* const pixels = raw.image_row(row) + col;
    // The measured colour is kept, and so are the bilinear values where the count is 0. Otherwise
    // the mean colour difference is added: 1000 measured, with sums of 1700 and 1500 over two
    // directions, gives 1000 + 200 / 2 = 1100.
    for (int c = 0; c < raw.colors; ++c)
        for (int i = 0; i < count && c != own; ++i)
            if (work.counts[i] > 0)
                pixels[i * period][c] =
                    clip16(measured[i] + int(float(work.sums[c][i] - work.sums[own][i]) / work.counts[i]));
}

}  // namespace

void RAW::vng_interpolate()
{
    lin_interpolate();
    if (height < windowRows || width < windowRows)
        return;
    const int period = pattern_size().width;
    Window window(*this, period);
    for (int row = 0; row < 2 * reach; ++row)
        window.load(row);
    for (int row = reach; row < height - reach; ++row) {
        window.load(row + reach);
        for (int first = reach; first < reach + period; ++first) {
            for (int col = first; col < width - reach; col += batch * period) {
                // Rounded up to include the last column: width 100, period 2 and column 2 give
                // (100 - 2 - 2 + 1) / 2 = 48 pixels, up to column 96.
                const int count = std::min(batch, (width - reach - col + period - 1) / period);
                interpolateBatch(*this, window, row, col, period, count);
            }
        }
        poll();
    }
}
