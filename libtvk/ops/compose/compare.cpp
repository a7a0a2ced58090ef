/*
 * Compares two pictures of the same size and type, draws where they differ and counts the
 * differences. Each pair of pixels passes once through compare, which gives the colour to draw and
 * updates the counters on the way. The counters belong to the caller and are reset only when the
 * drawing starts, so they keep their old values if the pictures are unsuitable.
 */
#include <algorithm>
#include <vector>

#include "libtvk/api/compose.h"
#include "libtvk/ops/frame/rows.h"

namespace {

// Mixes 15 percent of the level with 85 percent white, so 0 becomes 216 and 255 stays 255.
uint8_t faded(int level)
{
    return uint8_t((15 * level + 85 * 255) / 100);
}

// The first four counters are for red, green, blue and alpha, the fifth for whole pixels. A pixel
// that differs in red and green adds one to counters 0, 1 and 4.
Colour compare(const Colour& first, const Colour& second, int counters[5], int mode)
{
    const bool differs[4] = {first.red != second.red, first.green != second.green, first.blue != second.blue,
                             first.alpha != second.alpha};
    for (int i = 0; i < 4; ++i)
        counters[i] += differs[i];
    if (std::count(differs, differs + 4, true)) {
        ++counters[4];
        return {255, 0, 0, 255};
    }
    if (mode == tvkCompareOnBlack)
        return {0, 0, 0, 255};
    return {faded(second.red), faded(second.green), faded(second.blue), 255};
}

}  // namespace

short tvkCompare(TVK_BITMAP* first, TVK_BITMAP* second, TVK_BITMAP* comparison, int counters[5], int mode)
{
    if (first->Width != second->Width || first->Height != second->Height || first->Type != second->Type ||
        !(first->Type & tvkRgbTypes) || first->BitsPerComponent > 8 || second->BitsPerComponent > 8)
        return tvkUnsuitable;
    return tvkBuild(first, comparison, first->Type, first->Width, first->Height, [&](TVK_BITMAP& result) {
        ColourRows firstRows(*first), secondRows(*second);
        const PixelMover writer(tvkTypeRgba, result.Type);
        std::vector<Colour> drawn(size_t(result.Width));
        std::fill_n(counters, 5, 0);
        for (int y = 0; y < result.Height; ++y) {
            // Each picture translates the display row for itself, so two pictures that store their
            // rows in opposite orders still compare correctly.
            const Colour* const row = firstRows.row(tvkSeenRow(*first, y));
            std::transform(row, row + result.Width, secondRows.row(tvkSeenRow(*second, y)), drawn.begin(),
                           [&](const Colour& a, const Colour& b) { return compare(a, b, counters, mode); });
            writer.move(&drawn[0].red, tvkRow(&result, tvkSeenRow(result, y)), result.Width);
        }
    });
}
