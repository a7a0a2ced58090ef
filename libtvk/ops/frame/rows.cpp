/*
 * Reads rows as bytes, colours or greys, and moves pixels between channel orders. Bytes that are
 * indices or levels are looked up in a table of 256 entries, filled by the constructor; true
 * colour goes through PixelMover. Rows that already have the wanted form are returned from the
 * picture itself, others from a buffer that the next call overwrites.
 */
#include "libtvk/ops/frame/rows.h"

#include <algorithm>

#if defined(__x86_64__)
#    include <immintrin.h>
#endif

#include "libtvk/core/fast.h"

namespace {

struct ChannelPlaces {
    int red, green, blue, alpha;
};

ChannelPlaces channelPlaces(int type)
{
    switch (type) {
        case tvkTypeRgb:
            return {0, 1, 2, -1};
        case tvkTypeRgba:
            return {0, 1, 2, 3};
        case tvkTypeBgr:
            return {2, 1, 0, -1};
        case tvkTypeAbgr:
            return {3, 2, 1, 0};
        case tvkTypeBgra:
            return {2, 1, 0, 3};
        case tvkTypeArgb:
            return {1, 2, 3, 0};
        default:
            return {0, 0, 0, -1};
    }
}

int pixelSize(int type)
{
    return type == tvkTypeGrey ? 1 : type & tvkThreeByteTypes ? 3 : 4;
}

#if defined(__x86_64__)
// Moves four pixels at a time and returns the number moved. Each step reads and writes 16 bytes, so it stops
// before it would overrun either row.
__attribute__((target("ssse3"))) int moveFours(const uint8_t* from, int fromSize, uint8_t* to, int toSize,
                                               const int source[4], int pixels)
{
    uint8_t places[16], opaque[16];
    for (int i = 0; i < 16; ++i) {
        // Byte i of the target belongs to pixel i / toSize. An index with its top bit set makes
        // the shuffle write 0, which `fill` turns into 255: for missing alpha, and for bytes
        // behind the fourth pixel, which the next step or the loop in move() overwrites.
        const int pixel = i / toSize, byte = source[i % toSize];
        const bool used = pixel < 4 && byte >= 0;
        places[i] = uint8_t(used ? pixel * fromSize + byte : 0x80);
        opaque[i] = used ? 0 : 255;
    }
    const __m128i shuffle = _mm_loadu_si128(reinterpret_cast<const __m128i*>(places));
    const __m128i fill = _mm_loadu_si128(reinterpret_cast<const __m128i*>(opaque));
    // Pixels that cover 16 bytes in the narrower row, rounded up: 6 for 3 bytes, 4 for 4. With 10
    // pixels from RGB to RGBA, steps start at 0 and 4, and the last 2 pixels are left to the
    // caller.
    const int needed = 15 / std::min(fromSize, toSize) + 1;
    int x = 0;
    for (; x + needed <= pixels; x += 4) {
        const __m128i old = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + ptrdiff_t(x) * fromSize));
        _mm_storeu_si128(reinterpret_cast<__m128i*>(to + ptrdiff_t(x) * toSize),
                         _mm_or_si128(_mm_shuffle_epi8(old, shuffle), fill));
    }
    return x;
}

bool canMoveFours()
{
    // moveFours is compiled for SSSE3 whatever the build targets, so the processor must be asked
    // at run time.
    return __builtin_cpu_supports("ssse3");
}
#else
int moveFours(const uint8_t*, int, uint8_t*, int, const int*, int)
{
    return 0;
}

bool canMoveFours()
{
    return false;
}
#endif

TVK_FAST
void luminanceRow(const Colour* colours, uint8_t* greys, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        greys[x] = tvkLuminance(colours[x]);
}

}  // namespace

void GetComponentIndex(const TVK_BITMAP* bitmap, int* red, int* green, int* blue, int* alpha)
{
    const ChannelPlaces places = channelPlaces(bitmap->Type);
    *red = places.red;
    *green = places.green;
    *blue = places.blue;
    *alpha = places.alpha;
}

void tvkGetColours(const TVK_BITMAP& picture, Colour colours[256])
{
    const uint8_t* const map = picture.ColorMap;
    // At least 1, as it is a divisor. With 16 levels, 5 becomes 85, and everything from 15 up is
    // 255.
    const int brightest = picture.Type == tvkTypeBit ? 1 : std::clamp<int>(picture.ColorUsed, 2, 256) - 1;
    for (int i = 0; i < 256; ++i) {
        const uint8_t grey = uint8_t(std::min(i, brightest) * 255 / brightest);
        colours[i] = map ? Colour{map[i], map[256 + i], map[512 + i], 255} : Colour{grey, grey, grey, 255};
        // Alpha in the map takes precedence; the transparent index counts only without it.
        if (map && map[tvkColorMapHasAlpha])
            colours[i].alpha = map[768 + i];
        else if (i == picture.TransparentIndex)
            colours[i].alpha = 0;
    }
}

PixelMover::PixelMover(int fromType, int toType) : fromSize(pixelSize(fromType)), toSize(pixelSize(toType))
{
    const ChannelPlaces old = channelPlaces(fromType), places = channelPlaces(toType);
    // Indexed by target byte and holding the source byte, or -1 for an alpha that move() fills
    // with 255. For a grey target all three land on byte 0 and blue remains.
    source[places.red] = old.red;
    source[places.green] = old.green;
    source[places.blue] = old.blue;
    if (places.alpha >= 0)
        source[places.alpha] = old.alpha;
}

void PixelMover::move(const uint8_t* from, uint8_t* to, int pixels) const
{
    static const bool fours = canMoveFours();
    for (int x = fours ? moveFours(from, fromSize, to, toSize, source, pixels) : 0; x < pixels; ++x)
        for (int i = 0; i < toSize; ++i)
            to[x * toSize + i] = source[i] < 0 ? 255 : from[x * fromSize + source[i]];
}

ByteRows::ByteRows(const TVK_BITMAP& picture) : picture(picture)
{
    // The last group of eight may run 7 bytes past the width. For other types the buffer stays
    // empty, which is how row() tells them apart.
    if (picture.Type == tvkTypeBit)
        bytes.resize(size_t(picture.Width) + 7);
}

const uint8_t* ByteRows::row(int y)
{
    if (bytes.empty())
        return tvkRow(&picture, y);
    const uint8_t* const bits = tvkRow(&picture, y);
    for (int x = 0; x < picture.Width; x += 8)
        tvkUnpackEight(bits[x / 8], &bytes[size_t(x)]);
    return bytes.data();
}

ColourRows::ColourRows(const TVK_BITMAP& picture)
    : picture(picture), bytes(picture), mover(picture.Type, tvkTypeRgba)
{
    if (picture.Type != tvkTypeRgba)
        colours.resize(size_t(picture.Width));
    tvkGetColours(picture, meaning);
}

const Colour* ColourRows::row(int y)
{
    if (colours.empty())
        return reinterpret_cast<const Colour*>(tvkRow(&picture, y));
    // The mover is built for every type but used for these alone; other rows are looked up byte by
    // byte.
    if (picture.Type & tvkRgbTypes) {
        mover.move(tvkRow(&picture, y), reinterpret_cast<uint8_t*>(colours.data()), picture.Width);
    } else {
        const uint8_t* const row = bytes.row(y);
        for (int x = 0; x < picture.Width; ++x)
            colours[size_t(x)] = meaning[row[x]];
    }
    return colours.data();
}

GreyRows::GreyRows(const TVK_BITMAP& picture)
    : picture(picture), bytes(picture), colours(picture), greys(size_t(picture.Width))
{
    Colour all[256];
    tvkGetColours(picture, all);
    // The luminance of each possible byte is computed once here, so row() need only look it up.
    std::transform(all, all + 256, meaning, tvkLuminance);
}

const uint8_t* GreyRows::row(int y)
{
    if (tvkIsPlainGrey(picture))
        return tvkRow(&picture, y);
    if (picture.Type & tvkRgbTypes) {
        luminanceRow(colours.row(y), greys.data(), picture.Width);
    } else {
        const uint8_t* const row = bytes.row(y);
        for (int x = 0; x < picture.Width; ++x)
            greys[size_t(x)] = meaning[row[x]];
    }
    return greys.data();
}
