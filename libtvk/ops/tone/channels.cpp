// Swapping and extracting channels.
#include "libtvk/api/metadata.h"
#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/recolour.h"
#include "libtvk/ops/frame/rows.h"

namespace {

const int alphaChannel = 3;

TVK_FAST
void takeChannel(const Colour* colours, int channel, uint8_t* greys, int count)
{
    for (int x = 0; x < count; ++x) {
        uint32_t pixel;
        // Read as one word on a little-endian machine, byte `channel` of the pixel starts at bit 8
        // * channel, so no branch per channel is needed.
        memcpy(&pixel, colours + x, sizeof pixel);
        greys[x] = uint8_t(pixel >> 8 * channel);
    }
}

}  // namespace

short tvkSwapColors(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int mode)
{
    // Each entry names the old channels, 0 for red, 1 for green and 2 for blue, that the new red,
    // green and blue come from. Mode 2 turns (10, 20, 30) into (20, 30, 10).
    const Rgb sources[] = {{0, 2, 1}, {2, 1, 0}, {1, 2, 0}, {1, 0, 2}, {2, 0, 1}};
    const bool isKnown = mode >= 0 && mode < int(std::size(sources));
    // Grey has nothing to swap. An unknown mode leaves a palette picture alone but counts as mode
    // 0 for the others.
    if (from->Type == tvkTypeGrey || (from->Type == tvkTypePalette && !isKnown))
        return tvkLeaveAsItIs(from, to, rect);
    const Rgb source = sources[isKnown ? mode : 0];
    return tvkRecolour(from, to, rect, Pixels::Bytes, [=](Rgb old) {
        const int all = old.red | old.green << 8 | old.blue << 16;
        return Rgb{all >> 8 * source.red & 255, all >> 8 * source.green & 255, all >> 8 * source.blue & 255};
    });
}

short tvkExtractChannel(TVK_BITMAP* from, TVK_BITMAP* to, int channel)
{
    if (channel < 0 || channel > alphaChannel)
        channel = 0;
    if (from->Type == tvkTypeCmyk)
        return tvkUnsuitable;
    // A grey picture already equals its red, green and blue, so only alpha that exists is worth
    // extracting.
    if (from->Type == tvkTypeGrey && !(channel == alphaChannel && tvkIsTransparent(*from)))
        return tvkLeaveAsItIs(from, to, nullptr);
    return tvkWith(Pixels::Bytes, from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
        return tvkBuild(source, target, tvkTypeGrey, source->Width, source->Height, [&](TVK_BITMAP& result) {
            // An RGB profile is invalid for a grey picture, and readers reject the combination.
            tvkRemoveMetadata(&result.Metadata, tvkMetaIcc);
            ColourRows rows(*source);
            for (int y = 0; y < result.Height; ++y)
                takeChannel(rows.row(y), channel, tvkRow(&result, y), result.Width);
        });
    });
}
