// Fits pictures to what the files of a format can hold.
#include <algorithm>
#include <vector>

#include "libtvk/api/pixeltype.h"
#include "libtvk/api/save.h"
#include "libtvk/core/formattable.h"
#include "libtvk/ops/frame/rows.h"
#include "libtvk/ops/frame/steps.h"

namespace {

const unsigned char white[3] = {255, 255, 255};
const int halfAlpha = 128;
const int indexedTypes = tvkTypeGrey | tvkTypePalette;

// ---- What the writer accepts for a picture of this size ----

struct Accepted {
    Accepted(const _tvk_format& format, const TVK_BITMAP& picture, bool isPage);

    bool takes(const TVK_BITMAP& picture) const { return tvkFindSaveType(types, picture); }
    // Grey levels count too. A format of any size has no limit.
    bool hasFewColours() const { return mostColours > 0 && mostColours < 256; }

    std::vector<_tvk_savetype> types;
    int pixels = 0;  // all their tvkPixelType bits
    int mostColours = 0;
    uint32_t transparency;  // tvkTransparency
};

Accepted::Accepted(const _tvk_format& format, const TVK_BITMAP& picture, bool isPage)
    : types(tvkAcceptedTypes(format)), transparency(format.Transparency)
{
    if (isPage && format.Pages && format.Pages->AreLayers)  // layers must have the same pixel type
        types = {{tvkAlphaTypes, 0, 0, nullptr}};
    if (types.empty())
        types.push_back({tvkTypeBit | indexedTypes | tvkThreeByteTypes, 0, 0, nullptr});
    for (const _tvk_savetype& entry : types) {
        if ((entry.Width && entry.Width != picture.Width) || (entry.Height && entry.Height != picture.Height))
            continue;
        const int type = tvkPixelTypesOf(entry), limit = type == tvkTypeBit ? 2 : tvkMaxColoursOf(entry);
        pixels |= type;
        mostColours = std::max(mostColours, limit ? limit : 256);
    }
}

// ---- Colours ----

// Checks the pixels, not the type: scans and screenshots are often grey in a colour type.
bool showsColours(const TVK_BITMAP& picture)
{
    if (!(picture.Type & (tvkTypePalette | tvkRgbTypes)) || picture.BitsPerComponent > 8)
        return picture.Type & tvkTrueColourTypes;
    const auto isColoured = [](const Colour& c) { return c.alpha && (c.red != c.green || c.red != c.blue); };
    ColourRows rows(picture);
    for (int y = 0; y < picture.Height; ++y) {
        const Colour* const row = rows.row(y);
        if (std::any_of(row, row + picture.Width, isColoured))
            return true;
    }
    return false;
}

short toPalette(TVK_BITMAP* from, TVK_BITMAP* to)
{
    // tvkConvert would leave a grey picture as it is, because it has no more than 256 levels.
    return from->Type == tvkTypeGrey ? tvkToColorsAdaptive(from, to, 256, true)
                                     : tvkConvert(from, to, tvkToPalette, tvkDitherDiffusion);
}

// Two colours need no dithering, which would speckle a logo's background. The lighter one becomes white.
short twoColoursToBits(const TVK_BITMAP& from, TVK_BITMAP* to)
{
    const auto lightness = [map = from.ColorMap](int i) {
        return 3 * map[i] + 6 * map[256 + i] + map[512 + i];
    };
    const int lighter = lightness(1) > lightness(0) ? 1 : 0;
    unsigned char blackAndWhite[tvkColorMapSize] = {};
    for (int channel = 0; channel < 3; ++channel)
        blackAndWhite[256 * channel + lighter] = 255;
    TVK_BITMAP recoloured = from;
    recoloured.ColorMap = blackAndWhite;
    return tvkConvert(&recoloured, to, tvkToBits, tvkDitherNone);
}

void reduceColours(const Accepted& accepted, Steps& steps)
{
    const TVK_BITMAP& picture = *steps.picture();
    const short most = short(accepted.mostColours);
    if (accepted.pixels & tvkTypePalette) {
        if (picture.Type == tvkTypeBit)
            steps.then(tvkConvert, tvkToRgb, tvkDitherNone);
        steps.then(tvkToColorsAdaptive, most, true);
    } else if (accepted.pixels & tvkTypeGrey) {
        short code = tvkToGrey4;  // each following code has twice as many levels
        for (int levels = 8; levels <= most; levels *= 2)
            ++code;
        steps.then(tvkConvert, code, tvkDitherNone);
    } else if (picture.Type == tvkTypePalette && picture.ColorUsed == 2) {
        steps.then([](TVK_BITMAP* from, TVK_BITMAP* to) {
            OwnedBitmap bits;
            const short stop = twoColoursToBits(*from, &bits);
            return stop ? stop : bits.handOver(from, to);
        });
    } else {
        steps.then(tvkConvert, tvkToBits, tvkDitherDiffusion);
    }
}

// Converts to a type that the writer accepts. If there is none, the writer itself rejects the picture.
// Returns whether colours are lost.
bool fitColours(const Accepted& accepted, Steps& steps)
{
    const TVK_BITMAP& picture = *steps.picture();
    const int type = picture.Type, colourTypes = tvkTypePalette | tvkTrueColourTypes;
    if (accepted.takes(picture))
        return false;
    if (accepted.hasFewColours()) {
        reduceColours(accepted, steps);
        return type != tvkTypeBit;
    }
    const bool isAlphaBetter = type & tvkTrueColourTypes && accepted.pixels & tvkAlphaTypes;
    if (type == tvkTypeBit && accepted.pixels & tvkTypeGrey) {
        steps.then(tvkConvert, tvkToGrey, tvkDitherNone);
    } else if (type != tvkTypePalette && accepted.pixels & tvkTypePalette && !isAlphaBetter) {
        steps.then(toPalette);
    } else if (accepted.pixels & (tvkThreeByteTypes | tvkAlphaTypes)) {
        steps.then(tvkConvert, accepted.pixels & tvkThreeByteTypes ? tvkToRgb : tvkToRgba, tvkDitherNone);
    } else if (type & colourTypes) {
        const bool isLost = showsColours(picture);
        steps.then(tvkConvert, tvkToGrey, tvkDitherNone);
        return isLost;
    }
    return false;
}

// ---- Transparency ----

struct Alphas {
    bool some = false;  // below 255
    bool soft = false;  // neither 0 nor 255
    bool low = false;   // less than half
};

void note(int alpha, Alphas* alphas)
{
    alphas->some |= alpha < 255;
    alphas->soft |= alpha > 0 && alpha < 255;
    alphas->low |= alpha < halfAlpha;
}

Alphas alphasOf(const TVK_BITMAP& picture)
{
    Alphas alphas;
    if (picture.Type & indexedTypes) {
        Colour colours[256];
        tvkGetColours(picture, colours);
        for (int i = 0; i < std::min<int>(picture.ColorUsed, 256); ++i)
            note(colours[i].alpha, &alphas);
        return alphas;
    }
    ColourRows rows(picture);
    for (int y = 0; y < picture.Height && !(alphas.soft && alphas.low); ++y) {
        const Colour* const row = rows.row(y);
        for (int x = 0; x < picture.Width; ++x)
            note(row[x].alpha, &alphas);
    }
    return alphas;
}

uint8_t overWhite(uint8_t level, int alpha)
{
    return uint8_t(255 - ((255 - level) * alpha + 127) / 255);
}

// Lays a palette picture over white. Colours below the least alpha become one transparent index instead.
short flattenPalette(TVK_BITMAP* from, TVK_BITMAP* to, int leastAlpha)
{
    return tvkChange(from, to, nullptr, Pixels::Bytes, [&](TVK_BITMAP& picture, const Area&) {
        Colour colours[256];
        uint8_t indexes[256];
        tvkGetColours(picture, colours);
        int transparent = -1;
        for (int i = 0; i < 256; ++i) {
            const bool isHidden = colours[i].alpha < leastAlpha;
            if (isHidden && transparent < 0)
                transparent = i;
            indexes[i] = uint8_t(isHidden ? transparent : i);
            const int alpha = isHidden ? 0 : colours[i].alpha;
            picture.ColorMap[i] = overWhite(colours[i].red, alpha);
            picture.ColorMap[256 + i] = overWhite(colours[i].green, alpha);
            picture.ColorMap[512 + i] = overWhite(colours[i].blue, alpha);
        }
        picture.ColorMap[tvkColorMapHasAlpha] = 0;
        picture.TransparentIndex = int16_t(transparent);
        for (int y = 0; y < picture.Height && transparent >= 0; ++y) {
            uint8_t* const row = tvkRow(&picture, y);
            std::transform(row, row + picture.Width, row, [&](uint8_t index) { return indexes[index]; });
        }
    });
}

// The first pixel of at least half alpha, laid over white. White if there is none.
Colour firstVisible(const TVK_BITMAP& picture)
{
    ColourRows rows(picture);
    for (int y = 0; y < picture.Height; ++y) {
        const Colour* const row = rows.row(y);
        for (const Colour* c = row; c < row + picture.Width; ++c)
            if (c->alpha >= halfAlpha)
                return {overWhite(c->red, c->alpha), overWhite(c->green, c->alpha),
                        overWhite(c->blue, c->alpha), 255};
    }
    return {255, 255, 255, 255};
}

// Lays the picture over white. Pixels of less than half alpha are going to be hidden: they get the colour of
// a visible neighbour, so that they take no place in a palette.
void layVisibleOverWhite(const TVK_BITMAP& from, TVK_BITMAP* result)
{
    ColourRows rows(from);
    Colour visible = firstVisible(from);
    for (int y = 0; y < from.Height; ++y) {
        const Colour* const row = rows.row(y);
        uint8_t* to = tvkRow(result, y);
        for (int x = 0; x < from.Width; ++x, to += 3) {
            const Colour& c = row[x];
            if (c.alpha >= halfAlpha)
                visible = {overWhite(c.red, c.alpha), overWhite(c.green, c.alpha), overWhite(c.blue, c.alpha),
                           255};
            memcpy(to, &visible, 3);
        }
    }
}

// A palette whose last index is transparent.
short toTransparentPalette(TVK_BITMAP* from, TVK_BITMAP* to)
{
    const int transparent = 255;
    OwnedBitmap merged, indexed;
    short stop = tvkBuild(from, &merged, tvkTypeRgb, from->Width, from->Height,
                          [&](TVK_BITMAP& result) { layVisibleOverWhite(*from, &result); });
    if (!stop)
        stop = tvkToColorsAdaptive(&merged, &indexed, transparent, true);
    if (stop)
        return stop;
    ColourRows rows(*from);
    for (int y = 0; y < from->Height; ++y) {
        const Colour* const row = rows.row(y);
        uint8_t* const indexes = tvkRow(&indexed, y);
        for (int x = 0; x < from->Width; ++x)
            if (row[x].alpha < halfAlpha)
                indexes[x] = transparent;
    }
    for (int plane = 0; plane < 3; ++plane)
        indexed.ColorMap[256 * plane + transparent] = 255;
    indexed.ColorUsed = transparent + 1;
    indexed.TransparentIndex = transparent;
    return indexed.handOver(from, to);
}

// For programs that ignore the alpha channel.
short whitenHidden(TVK_BITMAP* from, TVK_BITMAP* to)
{
    return tvkChange(from, to, nullptr, Pixels::Rgb, [](TVK_BITMAP& picture, const Area&) {
        int red, green, blue, alpha;
        GetComponentIndex(&picture, &red, &green, &blue, &alpha);
        for (int y = 0; y < picture.Height; ++y) {
            uint8_t* pixel = tvkRow(&picture, y);
            for (int x = 0; x < picture.Width; ++x, pixel += 4)
                if (!pixel[alpha])
                    pixel[red] = pixel[green] = pixel[blue] = 255;
        }
    });
}

// Returns whether transparency is lost.
bool fitAlphaChannel(const Accepted& accepted, Steps& steps)
{
    const Alphas alphas = alphasOf(*steps.picture());
    if (accepted.pixels & tvkAlphaTypes) {
        if (alphas.low)
            steps.then(whitenHidden);
        return false;
    }
    // Keeping all colours is worth more than keeping one transparent index.
    const bool keepsIndex = accepted.transparency & HoldsIndex && !(accepted.pixels & tvkThreeByteTypes);
    if (keepsIndex && alphas.low) {
        steps.then(toTransparentPalette);
        return alphas.soft;
    }
    steps.then(tvkMergeWithAlpha, white);
    return alphas.some;
}

// The same for one-bit, grey and palette pictures.
bool fitIndexes(const Accepted& accepted, Steps& steps)
{
    const TVK_BITMAP& picture = *steps.picture();
    const int type = picture.Type;
    const bool isGrey = type != tvkTypePalette, isTaken = accepted.takes(picture);
    const bool keepsIndex = isTaken && accepted.transparency & HoldsIndex;
    const bool isOneIndex = isGrey || !picture.ColorMap[tvkColorMapHasAlpha];
    if (isTaken && accepted.transparency & HoldsPaletteAlpha)
        return false;
    // Where transparency is no more than an index, programs may ignore it, and its colour should be white.
    if (keepsIndex && isOneIndex && (isGrey || accepted.transparency & HoldsAlpha))
        return false;
    const Alphas alphas = alphasOf(picture);
    if (accepted.transparency & HoldsAlpha && alphas.some && (alphas.soft || !keepsIndex)) {
        steps.then(tvkConvert, tvkToRgba, tvkDitherNone);
        return false;
    }
    if (isGrey)
        steps.then(tvkConvert, tvkToRgba, tvkDitherNone)
            .then(tvkMergeWithAlpha, white)
            .then(tvkConvert, type == tvkTypeBit ? tvkToBits : tvkToGrey, tvkDitherNone);
    else
        steps.then(flattenPalette, keepsIndex ? halfAlpha : 0);
    return keepsIndex ? alphas.soft : alphas.some;
}

bool fitTransparency(const Accepted& accepted, Steps& steps)
{
    const TVK_BITMAP& picture = *steps.picture();
    if (!tvkIsTransparent(picture) || (picture.Type & tvkAlphaTypes && accepted.transparency & HoldsAlpha))
        return false;
    return picture.Type & tvkAlphaTypes ? fitAlphaChannel(accepted, steps) : fitIndexes(accepted, steps);
}

}  // namespace

short tvkFitToFormat(const TVK_BITMAP* from, TVK_BITMAP* to, int format, bool isPage, uint32_t* lost)
{
    const _tvk_format* const row = tvkFormatAt(format);
    if (!row || !row->Save)
        return tvkNoFormat;
    return tvkCatch([&] {
        const Accepted accepted(*row, *from, isPage);
        Steps steps(from);
        if (fitTransparency(accepted, steps))
            *lost |= tvkPartTransparency;
        if (fitColours(accepted, steps))
            *lost |= tvkPartColours;
        return steps.result() || steps.picture() == from ? steps.result() : steps.handOver(to);
    });
}
