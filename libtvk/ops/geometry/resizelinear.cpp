// Resizing in linear light instead of gamma-encoded values, so that fine bright detail keeps its brightness.
#include <algorithm>
#include <cmath>
#include <vector>

#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/ops/frame/frame.h"

namespace {

// Tables between 8-bit levels and 16-bit linear light, in both directions.
struct Coding {
    explicit Coding(double gamma) : levels(65536, 255)
    {
        // The darkest levels get distinct values, so that every level survives the round trip.
        for (int level = 0; level < 256; ++level)
            lights[level] =
                uint16_t(std::max<long>(std::lround(std::pow(level / 255.0, gamma) * 65535), level));
        for (int level = 0, light = 0; level < 255; ++level)
            for (; 2 * light <= lights[level] + lights[level + 1]; ++light)
                levels[size_t(light)] = uint8_t(level);
    }

    uint16_t lights[256];
    std::vector<uint8_t> levels;
};

// Calls recode(coding, byte, word) for each component of two pictures of the same size, with 8 and 16 bits.
template <class Recode>
void eachComponent(const TVK_BITMAP& bytes, const TVK_BITMAP& words, const Recode& recode)
{
    static const Coding ofColour(2.2), ofAlpha(1);
    int red, green, blue, alpha;
    GetComponentIndex(&bytes, &red, &green, &blue, &alpha);
    const int step = bytes.BytePerPixel, count = bytes.Width * step;
    for (int y = 0; y < bytes.Height; ++y) {
        uint8_t* const narrow = tvkRow(&bytes, y);
        uint16_t* const wide = reinterpret_cast<uint16_t*>(tvkRow(&words, y));
        for (int component = 0; component < step; ++component) {
            const Coding& coding = component == alpha ? ofAlpha : ofColour;
            for (int i = component; i < count; i += step)
                recode(coding, narrow[i], wide[i]);
        }
    }
}

short resize(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, short filter)
{
    OwnedBitmap light;
    if (!tvkAllockRaw(&light, from->Type, from->Pack, from->Width, from->Height, 16))
        return tvkNoMemory;
    eachComponent(*from, light,
                  [](const Coding& coding, uint8_t byte, uint16_t& word) { word = coding.lights[byte]; });
    if (const short stop = tvkResize(&light, nullptr, width, height, filter))
        return stop;
    return tvkBuild(from, to, from->Type, width, height, [&](TVK_BITMAP& result) {
        eachComponent(result, light,
                      [](const Coding& coding, uint8_t& byte, uint16_t word) { byte = coding.levels[word]; });
    });
}

}  // namespace

short tvkResizeInLinearLight(TVK_BITMAP* from, TVK_BITMAP* to, int width, int height, short filter)
{
    if (filter == tvkFilterNearest)  // mixes nothing
        return tvkResize(from, to, width, height, filter);
    if (from->Type != tvkTypeBit)
        return tvkInColours(from, to, [&](TVK_BITMAP* source, TVK_BITMAP* target) {
            return resize(source, target, width, height, filter);
        });
    OwnedBitmap grey;
    if (const short stop =
            tvkConvert(from, &grey, from->TransparentIndex >= 0 ? tvkToRgba : tvkToGrey, tvkDitherNone))
        return stop;
    const short stop = tvkResizeInLinearLight(&grey, nullptr, width, height, filter);
    return stop ? stop : grey.handOver(from, to);
}
