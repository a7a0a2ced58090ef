// Effects that displace rows, columns, pixels or channels.
#include <vector>

#include "libtvk/api/distort.h"
#include "libtvk/ops/distort/displace.h"
#include "libtvk/ops/frame/random.h"

namespace {

// One shift in pixels for each row or column of the area.
typedef std::vector<int> Shifts;

// Runs of 9 to 72 equal shifts from -32 to 31.
Shifts bands(int count, Random& random)
{
    Shifts shifts;
    while (int(shifts.size()) < count) {
        const int shift = random.below(64) - 32;
        // The last run may go past count, by up to 71 entries; slide does not read them.
        shifts.insert(shifts.end(), size_t(random.below(64) + 9), shift);
    }
    return shifts;
}

Shifts randomWalk(int count, Random& random)
{
    Shifts shifts(size_t(count), 0);
    int position = 0;
    // Neighbours differ by exactly 1, so edges become ragged slants without jumps.
    for (int& shift : shifts)
        shift = position += random.below(2) ? 1 : -1;
    return shifts;
}

// Whether a shifted place above or left of the area still counts as picture. Beyond the right and
// lower ends of the area it is black either way.
enum class Reach { Area, AlsoAboveAndLeft };

short slide(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], Shifts (*draw)(int, Random&), Reach reach)
{
    return tvkRedraw(
        from, to, rect, Pixels::Bytes, [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
            Random random(source);
            // Both draws advance one generator, so swapping them would change the pattern.
            const Shifts ofColumn = draw(area.width, random), ofRow = draw(area.height, random);
            // Places count from the area's corner: with an area at column 10, -10 is the picture's
            // first column.
            const Place first = reach == Reach::Area ? Place{0, 0} : Place{-area.x, -area.y};
            // Declared outside the lambda because the pointers it returns point into this pixel.
            const auto black = tvkGroundPixel(source, 0);
            tvkGather(result, area, [&](int x, int y) {
                // The shift is added to the place read, so a row with shift 5 moves 5 pixels to
                // the left.
                const Place place = {x + ofRow[size_t(y)], y + ofColumn[size_t(x)]};
                const bool isInside =
                    place.x >= first.x && place.x < area.width && place.y >= first.y && place.y < area.height;
                return isInside ? tvkPixelAt(source, area, place) : black.data();
            });
        });
}

// The result must be black on entry.
void shiftChannel(const TVK_BITMAP& source, TVK_BITMAP& result, int channel, const Place& shift)
{
    const ptrdiff_t step = source.BytePerPixel;
    // With a width of 100, a shift of 3 writes columns 0 to 96 from 3 to 99, and -3 writes 3 to 99
    // from 0 to 96. The columns left out stay black.
    const int left = std::max(-shift.x, 0), right = source.Width - std::max(shift.x, 0);
    for (int y = std::max(-shift.y, 0); y < source.Height - std::max(shift.y, 0); ++y) {
        const unsigned char* const in = tvkRow(&source, y + shift.y) + channel;
        unsigned char* const out = tvkRow(&result, y) + channel;
        for (ptrdiff_t x = left; x < right; ++x)
            out[x * step] = in[(x + shift.x) * step];
    }
}

}  // namespace

short tvkSlice(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return slide(from, to, rect, bands, Reach::AlsoAboveAndLeft);
}

short tvkShear(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4])
{
    return slide(from, to, rect, randomWalk, Reach::Area);
}

short tvkSpread(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int amount)
{
    if (amount < 1)
        return tvkUnsuitable;
    return tvkRedraw(
        from, to, rect, Pixels::Bytes, [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area& area) {
            Random random(source);
            const auto near = [&](int64_t position, int size) {
                // An amount of 5 moves by -2 to 2, 4 by -2 to 1, and 1 not at all. The sum is 64
                // bits wide because a large amount could overflow an int.
                return int(std::clamp<int64_t>(position + random.below(amount) - amount / 2, 0, size - 1));
            };
            // The braces fix the order of the two random draws: the column first, then the row.
            tvkGather(result, area, [&](int x, int y) {
                return tvkPixelAt(source, area, {near(x, area.width), near(y, area.height)});
            });
        });
}

short tvkExplodeBand(TVK_BITMAP* from, TVK_BITMAP* to, int strength)
{
    if (from->Type == tvkTypeBit || strength < 0)
        return tvkUnsuitable;
    const auto shiftFor = [&](int size) {
        // The side is divided first, so one under 32 pixels gives no shift; 640 pixels at strength
        // 100 give 20. A shift as large as the side leaves the moved channels black.
        return int(std::min<int64_t>(int64_t(strength) * (size / 32) / 100, size));
    };
    const int dx = shiftFor(from->Width), dy = shiftFor(from->Height);
    const Place shifts[] = {{0, 0}, {dx, -dy}, {-dx, dy}, {dx, dy}, {0, 0}};  // alpha is first or last
    return tvkRedraw(from, to, nullptr, Pixels::Rgb,
                     [&](const TVK_BITMAP& source, TVK_BITMAP& result, const Area&) {
                         // Starting at entry 0 gives a leading alpha no shift. Starting at 1 moves
                         // the first three channels, and a fourth takes the last entry, which is
                         // again no shift.
                         const int first = source.Type & (tvkTypeArgb | tvkTypeAbgr) ? 0 : 1;
                         for (int channel = 0; channel < source.BytePerPixel; ++channel)
                             shiftChannel(source, result, channel, shifts[first + channel]);
                     });
}
