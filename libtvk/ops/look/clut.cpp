// Colour look-up tables: the new colour is interpolated between the eight cells around the old one.
#include <array>

#include "libtvk/api/look.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/frame/steps.h"

namespace {

const int levels = 64, tilesInRow = tvkClutSide / levels;

// In both layouts a cell's index is the sum of an offset for each channel.
struct Stop {
    int below, above;  // offsets, in cells
    float share;       // of the one above
};
typedef std::array<Stop, 256> Axis;

template <class Offset>
Axis axisOf(const Offset& offsetOf)
{
    Axis axis;
    for (int value = 0; value < 256; ++value) {
        // The level stops at 62 so that the one above it exists. Value 100 gives 6300 / 255 = 24
        // and a share of 180 / 255; value 255 gives level 62 with a share of exactly 1, which is
        // level 63.
        const int scaled = value * (levels - 1), level = std::min(scaled / 255, levels - 2);
        axis[size_t(value)] = {offsetOf(level), offsetOf(level + 1), float(scaled - 255 * level) / 255};
    }
    return axis;
}

// The channels of a colour, computed side by side.
typedef float Reals __attribute__((vector_size(16)));
typedef int Integers __attribute__((vector_size(16)));

class Cube {
public:
    Cube(const TVK_BITMAP& table, tvkClutLayout layout)
    {
        const bool isHald = layout == tvkClutHald;
        m_red = axisOf([](int level) { return level; });
        m_green = axisOf([&](int level) { return level * (isHald ? levels : tvkClutSide); });
        // In the Hald layout the levels of blue follow one another as blocks of 64 * 64 cells.
        // Otherwise each is a square tile: with a side of 512, level 10 is tile 2 of tile row 1,
        // at (2 + 1 * 512) * 64 = 32896.
        m_blue = axisOf([&](int level) {
            return isHald ? level * levels * levels
                          : (level % tilesInRow + level / tilesInRow * tvkClutSide) * levels;
        });
        // The cells are copied in the row order that tvkSeenRow gives, so at() can add up offsets
        // without asking how the table stores its rows.
        m_cells.resize(tvkClutSide * tvkClutSide);
        ColourRows rows(table);
        for (int y = 0; y < tvkClutSide; ++y)
            std::copy_n(rows.row(tvkSeenRow(table, y)), tvkClutSide, &m_cells[size_t(y) * tvkClutSide]);
    }

    // Nested interpolation: blue mixes two planes, green two lines in each plane, and red two
    // cells in each line. The channels index the axes, so they must be from 0 to 255.
    Rgb at(const Rgb& colour) const
    {
        const Stop &red = m_red[size_t(colour.red)], &green = m_green[size_t(colour.green)];
        const auto inLine = [&](int start) { return between(red, [&](int at) { return cell(start + at); }); };
        const auto inPlane = [&](int start) {
            return between(green, [&](int at) { return inLine(start + at); });
        };
        // The conversion truncates, so adding a half rounds to the nearest level. The fourth lane,
        // alpha, is computed along with the others and dropped.
        const Integers rounded =
            __builtin_convertvector(between(m_blue[size_t(colour.blue)], inPlane) + 0.5f, Integers);
        return {rounded[0], rounded[1], rounded[2]};
    }

private:
    template <class Value>
    static Reals between(const Stop& stop, const Value& valueAt)
    {
        const Reals below = valueAt(stop.below);
        return below + (valueAt(stop.above) - below) * stop.share;
    }

    Reals cell(int place) const
    {
        const Colour& colour = m_cells[size_t(place)];
        return __builtin_convertvector(Integers{colour.red, colour.green, colour.blue, colour.alpha}, Reals);
    }

    Axis m_red, m_green, m_blue;
    std::vector<Colour> m_cells;
};

}  // namespace

short tvkApplyClut(TVK_BITMAP* from, TVK_BITMAP* to, const TVK_BITMAP* table, tvkClutLayout layout,
                   int percent)
{
    if (table->Width != tvkClutSide || table->Height != tvkClutSide || table->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    Steps bytes(table);
    if (const short stop = bytes.in(Pixels::Shallow).result())
        return stop;
    percent = std::clamp(percent, 0, 100);
    return tvkCatch([&] {
        // Built once for the whole picture. The lambda refers to it, so it must live until
        // tvkRecolour returns.
        const Cube cube(*bytes.picture(), layout);
        return tvkRecolour(from, to, nullptr, Pixels::Rgb,
                           [&cube, percent](Rgb old) { return old.towards(cube.at(old), percent); });
    });
}
