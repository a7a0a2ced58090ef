// Adaptive homogeneity-directed demosaicing. The picture is interpolated twice, along its rows and along its
// columns; each pixel is taken from the candidate in which more of its neighbours look like it.
//
// Narrow tiles are processed row by row, and each step keeps only its last few rows, in planar form. So the
// data stay in the cache and the loops vectorise.
#include <memory>

#include "libtvk/core/fast.h"
#include "libtvk/raw/develop/colourspace.h"

namespace {

const int border = 5;  // picture border, which is only averaged from neighbours
const int margin = 3;  // each of the three last steps looks one pixel further
const int lineLength = 256, tileWidth = lineLength - 2 * margin, tileHeight = 192;

enum Direction { Across, Down };

// The three last rows of a step.
template <class Line>
class Ring {
public:
    Line& operator[](int row) { return m_lines[row & 3]; }

private:
    Line m_lines[4];
};

// Indexes start at the left edge of the margin. Loops run over whole lines; their results at the ends are
// unused.
template <class Value>
class alignas(32) Line {
public:
    Value* at() { return m_values + padding; }
    const Value* at() const { return m_values + padding; }

private:
    static constexpr int padding = 32 / sizeof(Value);  // the ends have neighbours too
    Value m_values[padding + lineLength + padding];
};

struct Candidate {
    Line<uint16_t> rgb[3];
    Line<int> overGreen;  // the measured colour minus green; 0 in green cells
};
struct Lab {
    Line<int> l, a, b;
};

struct Tile {
    Ring<Candidate> candidates[2];
    Ring<Lab> labs[2];
    Ring<Line<int>> votes;  // similar neighbours in the Down candidate minus those in Across
};

TVK_FAST void interpolateGreen(const uint16_t* __restrict cells, ptrdiff_t step, int greenParity, int count,
                               Candidate& __restrict result)
{
    for (int i = 0; i < count; ++i) {
        const int own = cells[i], before = cells[i - step], behind = cells[i + step];
        const int guess = (2 * (before + own + behind) - cells[i - 2 * step] - cells[i + 2 * step]) >> 2;
        const int bounded = std::min(std::max(guess, std::min(before, behind)), std::max(before, behind));
        const int overGreen = (own - bounded) & -((i ^ greenParity) & 1);
        result.overGreen.at()[i] = overGreen;
        result.rgb[1].at()[i] = uint16_t(own - overGreen);
    }
}

// As overGreen is 0 in green cells, one sum serves every kind of cell: the terms of the other kinds vanish.
TVK_FAST void interpolateColours(const int* __restrict above, const int* __restrict middle,
                                 const int* __restrict below, const uint16_t* __restrict green,
                                 uint16_t* __restrict ofThisRow, uint16_t* __restrict ofOtherRows)
{
    for (int i = 0; i < lineLength; ++i) {
        const int corners = above[i - 1] + above[i + 1] + below[i - 1] + below[i + 1];
        ofThisRow[i] = clip16(green[i] + middle[i] + ((middle[i - 1] + middle[i + 1]) >> 1));
        ofOtherRows[i] = clip16(green[i] + ((above[i] + below[i]) >> 1) + ((corners + 1) >> 2));
    }
}

struct Distance {
    uint32_t lightness, colour;
};
struct Surroundings {
    Distance left, right, up, down;
};

inline __attribute__((always_inline)) Distance distance(const Lab& lab, int i, const Lab& other, int shift)
{
    const int* const l = other.l.at() + shift;
    const int* const a = other.a.at() + shift;
    const int* const b = other.b.at() + shift;
    const uint32_t da = uint32_t(lab.a.at()[i] - a[i]), db = uint32_t(lab.b.at()[i] - b[i]);
    return {uint32_t(abs(lab.l.at()[i] - l[i])), da * da + db * db};
}

inline __attribute__((always_inline)) Surroundings surroundings(const Lab& above, const Lab& lab,
                                                                const Lab& below, int i)
{
    return {distance(lab, i, lab, -1), distance(lab, i, lab, 1), distance(lab, i, above, 0),
            distance(lab, i, below, 0)};
}

inline __attribute__((always_inline)) int countAlike(const Surroundings& around, uint32_t lightness,
                                                     uint32_t colour)
{
    const auto alike = [&](const Distance& to) {
        return int(to.lightness <= lightness) & int(to.colour <= colour);
    };
    return alike(around.left) + alike(around.right) + alike(around.up) + alike(around.down);
}

TVK_FAST void vote(Ring<Lab> (&labs)[2], int row, int* __restrict votes)
{
    const Lab &acrossAbove = labs[Across][row - 1], &across = labs[Across][row],
              &acrossBelow = labs[Across][row + 1];
    const Lab &downAbove = labs[Down][row - 1], &down = labs[Down][row], &downBelow = labs[Down][row + 1];
    for (int i = 0; i < lineLength; ++i) {
        const Surroundings first = surroundings(acrossAbove, across, acrossBelow, i);
        const Surroundings second = surroundings(downAbove, down, downBelow, i);
        const uint32_t lightness = std::min(std::max(first.left.lightness, first.right.lightness),
                                            std::max(second.up.lightness, second.down.lightness));
        const uint32_t colour = std::min(std::max(first.left.colour, first.right.colour),
                                         std::max(second.up.colour, second.down.colour));
        votes[i] = countAlike(second, lightness, colour) - countAlike(first, lightness, colour);
    }
}

TVK_FAST void choose(Tile& tile, int row, int count, uint16_t* __restrict result)
{
    const int *above = tile.votes[row - 1].at() + margin, *middle = tile.votes[row].at() + margin,
              *below = tile.votes[row + 1].at() + margin;
    const Candidate &across = tile.candidates[Across][row], &down = tile.candidates[Down][row];
    for (int i = 0; i < count; ++i) {
        const auto column = [&](int x) { return above[x] + middle[x] + below[x]; };
        const int lead = column(i - 1) + column(i) + column(i + 1);
        for (int c = 0; c < 3; ++c) {
            const int one = across.rgb[c].at()[margin + i], other = down.rgb[c].at()[margin + i];
            result[4 * i + c] = uint16_t(((lead > 0 ? other : one) + (lead < 0 ? one : other)) >> 1);
        }
        result[4 * i + 3] = 0;
    }
}

void completeRow(const RAW& raw, const LabConverter& converter, Ring<Candidate>& candidates, int row,
                 Lab& lab)
{
    const int ofThisRow = raw.pattern_color(row, raw.pattern_color(row, 0) & 1);
    Candidate& line = candidates[row];
    interpolateColours(candidates[row - 1].overGreen.at(), line.overGreen.at(),
                       candidates[row + 1].overGreen.at(), line.rgb[1].at(), line.rgb[ofThisRow].at(),
                       line.rgb[2 - ofThisRow].at());
    const uint16_t* const from[3] = {line.rgb[0].at(), line.rgb[1].at(), line.rgb[2].at()};
    int* const to[3] = {lab.l.at(), lab.a.at(), lab.b.at()};
    converter.cielab(from, to, lineLength);
}

void interpolateTile(RAW& raw, const LabConverter& converter, int top, int left)
{
    const auto tile = std::make_unique<Tile>();
    const int bottom = std::min(top + tileHeight, raw.height - border);
    const int columns = std::min(tileWidth, raw.width - border - left);
    // Each step lags a row behind the one before.
    for (int row = top - margin; row < bottom + margin; ++row) {
        const uint16_t* const cells = raw.mosaic_row(row) + left - margin;
        const int greenParity = raw.pattern_color(row, left - margin) == 1 ? 0 : 1;
        for (const Direction d : {Across, Down}) {
            interpolateGreen(cells, d == Across ? 1 : raw.mosaic_step, greenParity, columns + 2 * margin,
                             tile->candidates[d][row]);
            if (row >= top - 1)
                completeRow(raw, converter, tile->candidates[d], row - 1, tile->labs[d][row - 1]);
        }
        if (row >= top + 1)
            vote(tile->labs, row - 2, tile->votes[row - 2].at());
        if (row >= top + 3)
            choose(*tile, row - 3, columns, raw.image_row(row - 3)[left].data());
    }
}

}  // namespace

void RAW::ahd_interpolate()
{
    border_interpolate(border);
    if (height <= 2 * border || width <= 2 * border)
        return;
    const LabConverter converter(*this);
    const int across = (width - 2 * border + tileWidth - 1) / tileWidth;
    const int down = (height - 2 * border + tileHeight - 1) / tileHeight;
    share_work(across * down, [&](int tile) {
        interpolateTile(*this, converter, border + tile / across * tileHeight,
                        border + tile % across * tileWidth);
    });
}
