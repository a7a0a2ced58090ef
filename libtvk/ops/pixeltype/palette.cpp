// Conversion to an adaptive palette.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/pixeltype/palettecut.h"
#include "libtvk/ops/pixeltype/palettenearest.h"

namespace {

// ColorMap is planar: 256 reds, then 256 greens, then 256 blues. Entries from count on are not
// touched.
void setColours(const Colour* colours, int count, TVK_BITMAP* picture)
{
    for (int i = 0; i < count; ++i) {
        picture->ColorMap[i] = colours[i].red;
        picture->ColorMap[256 + i] = colours[i].green;
        picture->ColorMap[512 + i] = colours[i].blue;
    }
}

// Numbers colours in the order in which they come.
class ColourNumbers {
public:
    explicit ColourNumbers(int most) : m_most(most) {}

    // -1 when there are too many.
    int number(const Colour& colour)
    {
        // Bit 24 marks a slot as taken, so that black differs from an empty slot. Alpha plays no
        // part.
        const uint32_t key = uint32_t(1 << 24 | colour.red << 16 | colour.green << 8 | colour.blue);
        // The product wraps at 32 bits, and its top 10 bits give a slot from 0 to 1023. The shift
        // has to change together with slots.
        size_t slot = key * 2654435761u >> 22;
        while (m_keys[slot] && m_keys[slot] != key)
            slot = (slot + 1) % slots;
        if (!m_keys[slot]) {
            // Only a new colour can fail here; those already numbered are still found when the
            // limit is reached.
            if (count == m_most)
                return -1;
            m_keys[slot] = key;
            m_numbers[slot] = count;
            colours[count++] = colour;
        }
        return m_numbers[slot];
    }

    Colour colours[256];
    int count = 0;

private:
    // Four times the 256 colours that can be stored, so probing always meets an empty slot and
    // ends.
    static const size_t slots = 1024;

    int m_most;
    uint32_t m_keys[slots] = {};
    // Set only where m_keys is not 0.
    int m_numbers[slots];
};

// False when the picture has more colours. The rows written so far do not matter then.
bool keepExactColours(const TVK_BITMAP& from, int most, TVK_BITMAP* result)
{
    ColourNumbers numbers(most);
    ColourRows rows(from);
    for (int y = 0; y < from.Height; ++y) {
        const Colour* const row = rows.row(y);
        uint8_t* const indexes = tvkRow(result, y);
        for (int x = 0; x < from.Width; ++x) {
            const int number = numbers.number(row[x]);
            if (number < 0)
                return false;
            indexes[x] = uint8_t(number);
        }
    }
    setColours(numbers.colours, numbers.count, result);
    return true;
}

// The same for pictures of one byte a pixel. The colour that is used most comes first.
bool keepUsedBytes(const TVK_BITMAP& from, int most, TVK_BITMAP* result)
{
    ByteRows rows(from);
    int64_t uses[256] = {};
    for (int y = 0; y < from.Height; ++y) {
        const uint8_t* const row = rows.row(y);
        for (int x = 0; x < from.Width; ++x)
            ++uses[row[x]];
    }
    uint8_t order[256];
    std::iota(order, order + 256, uint8_t(0));
    std::stable_sort(order, order + 256, [&](int a, int b) { return uses[a] > uses[b]; });
    // After sorting, the byte at place most is in use only if more than most bytes are: with 17 in
    // use and most 16, order[16] has a count. For 256 that place does not exist, and every byte
    // fits.
    if (most < 256 && uses[order[most]])
        return false;

    Colour colours[256], sorted[256];
    uint8_t indexes[256];
    tvkGetColours(from, colours);
    for (int i = 0; i < 256; ++i) {
        // sorted goes from new index to colour, indexes from old byte to new index. If byte 200 is
        // used most, sorted[0] is colours[200] and indexes[200] is 0.
        sorted[i] = colours[order[i]];
        indexes[order[i]] = uint8_t(i);
    }
    const int used = int(std::count_if(uses, uses + 256, [](int64_t count) { return count > 0; }));
    setColours(sorted, used, result);
    for (int y = 0; y < from.Height; ++y) {
        const uint8_t* const row = rows.row(y);
        for (int x = 0; x < from.Width; ++x)
            tvkRow(result, y)[x] = indexes[row[x]];
    }
    return true;
}

void choosePalette(const TVK_BITMAP& from, PaletteQuantiser* quantiser)
{
    ColourRows rows(from);
    for (int y = 0; y < from.Height; ++y) {
        const Colour* const row = rows.row(y);
        for (int x = 0; x < from.Width; ++x)
            ++quantiser->pixels[size_t(tvkColourCell(row[x].red, row[x].green, row[x].blue))];
    }
    // Needs the finished histogram and fills colours and made, so the levelling for grey has to
    // come after it.
    select_colors(quantiser);
    // The cells are finer in green, which would tint a grey picture.
    if (from.Type == tvkTypeGrey)
        for (Colour& colour : quantiser->colours)
            colour.red = colour.blue = colour.green;
}

void mapToNearest(const TVK_BITMAP& from, const PaletteQuantiser& quantiser, TVK_BITMAP* result)
{
    NearestColours nearest(quantiser.colours, quantiser.made);
    ColourRows rows(from);
    for (int y = 0; y < from.Height; ++y) {
        const Colour* const row = rows.row(y);
        uint8_t* const indexes = tvkRow(result, y);
        for (int x = 0; x < from.Width; ++x)
            indexes[x] = uint8_t(nearest.index(row[x].red, row[x].green, row[x].blue));
    }
}

// Large errors are damped; otherwise bright spots would leave trails.
int limitError(int error)
{
    // Up to 15 the error passes whole, from 16 to 47 the excess counts half, and from 48 on it
    // stays at 32: 10 gives 10, 30 gives 23, -100 gives -32.
    const int size = std::abs(error);
    const int limited = size < 16 ? size : size < 48 ? 16 + (size - 16) / 2 : 32;
    return error < 0 ? -limited : limited;
}

// Floyd-Steinberg dithering: a pixel's error goes to the right (7 of 16 parts) and to the three pixels below
// (3, 5 and 1). Errors are kept in sixteenths.
class Diffusion {
public:
    // One entry more than the width: pixel 0 puts its lower left share at index 0, which is never
    // read.
    explicit Diffusion(int width) : m_below(size_t(width) + 1)
    {
        for (int error = -255; error <= 255; ++error)
            m_limited[error + 255] = int16_t(limitError(error));
    }

    void mapRow(const Colour* row, NearestColours& nearest, const Colour* palette, uint8_t* indexes)
    {
        // When pixel x is reached, right holds the share from pixel x - 1, pending the sum so far
        // for the pixel below x - 1, and corner the first part for the pixel below x.
        Errors right = {}, pending = {}, corner = {};
        const size_t width = m_below.size() - 1;
        for (size_t x = 0; x < width; ++x) {
            const uint8_t* const pixel = &row[x].red;
            int wanted[3];
            for (int c = 0; c < 3; ++c) {
                // Adding 8 rounds the sixteenths. A pixel receives at most 16 parts of 255 each,
                // so error stays within -255 to 255 and inside the table.
                const int error = (right[c] + m_below[x + 1][c] + 8) >> 4;
                wanted[c] = std::clamp(pixel[c] + m_limited[error + 255], 0, 255);
            }
            const int index = nearest.index(wanted[0], wanted[1], wanted[2]);
            const uint8_t* const given = &palette[index].red;
            indexes[x] = uint8_t(index);
            for (int c = 0; c < 3; ++c) {
                const int error = wanted[c] - given[c];
                // Completes pixel x - 1 of the next row. This entry was read for the current row
                // one step earlier, so one array serves both rows. An error of 16 sends 112 to the
                // right and 48, 80 and 16 below, 256 sixteenths in all.
                m_below[x][c] = int16_t(pending[c] + 3 * error);
                pending[c] = int16_t(corner[c] + 5 * error);
                corner[c] = int16_t(error);
                right[c] = int16_t(7 * error);
            }
        }
        // The last pixel has no right neighbour to complete this entry. Shares beyond the right
        // edge are dropped.
        m_below[width] = pending;
    }

private:
    typedef std::array<int16_t, 3> Errors;
    std::vector<Errors> m_below;  // pixel x is at index x + 1
    int16_t m_limited[511];
};

void mapWithDiffusion(const TVK_BITMAP& from, const PaletteQuantiser& quantiser, TVK_BITMAP* result)
{
    NearestColours nearest(quantiser.colours, quantiser.made);
    // Carries errors from row to row, so one object has to see the rows from top to bottom.
    Diffusion diffusion(from.Width);
    ColourRows rows(from);
    for (int y = 0; y < from.Height; ++y)
        diffusion.mapRow(rows.row(y), nearest, quantiser.colours, tvkRow(result, y));
}

}  // namespace

short tvkToColorsAdaptive(TVK_BITMAP* from, TVK_BITMAP* to, short colours, short dither)
{
    const bool isColour = from->Type & tvkRgbTypes;
    if (!(isColour || from->ColorMap || from->Type == tvkTypeGrey) || from->BitsPerComponent > 8)
        return tvkUnsuitable;
    if (colours < 2 || colours > 256)
        return tvkUnsuitable;
    return tvkBuild(from, to, tvkTypePalette, from->Width, from->Height, [&](TVK_BITMAP& result) {
        result.ColorUsed = colours;
        // Exact colours are tried first. If there are too many, all rows are written anew from a
        // chosen palette.
        if (isColour ? keepExactColours(*from, colours, &result) : keepUsedBytes(*from, colours, &result))
            return;
        PaletteQuantiser quantiser = {colours};
        choosePalette(*from, &quantiser);
        setColours(quantiser.colours, quantiser.made, &result);
        dither ? mapWithDiffusion(*from, quantiser, &result) : mapToNearest(*from, quantiser, &result);
    });
}
