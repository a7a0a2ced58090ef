// Conversion between ICC profiles.
#include "libtvk/api/profile.h"

#include <algorithm>
#include <cstring>

#include "libtvk/core/colour/colourtransform.h"
#include "libtvk/core/threads.h"
#include "libtvk/ops/frame/pixels.h"
#include "libtvk/ops/pixeltype/convert.h"

namespace {

RgbLayout layoutOf(const TVK_BITMAP& picture)
{
    int red, green, blue, alpha;
    GetComponentIndex(&picture, &red, &green, &blue, &alpha);
    return {picture.BytePerPixel, red, green, blue};
}

// Grey with alpha is held as RGBA, and keeps the grey profile of its file.
bool isGreyInRgb(const TVK_BITMAP& picture)
{
    if (!(picture.Type & tvkRgbTypes) || picture.BitsPerComponent > 8)
        return false;
    const RgbLayout layout = layoutOf(picture);
    for (int y = 0; y < picture.Height; ++y) {
        const unsigned char* pixel = tvkRow(&picture, y);
        for (int x = 0; x < picture.Width; ++x, pixel += layout.step)
            if (pixel[layout.red] != pixel[layout.green] || pixel[layout.blue] != pixel[layout.green])
                return false;
    }
    return true;
}

// A grey profile fits a grey picture, or an RGB one whose channels are equal everywhere. An RGB
// profile does not fit a grey picture.
bool describes(std::string_view profile, const TVK_BITMAP& picture)
{
    if (iccModelOf(profile) == IccModel::Grey)
        return picture.Type == tvkTypeGrey || isGreyInRgb(picture);
    return iccModelOf(profile) == IccModel::Rgb && picture.Type & (tvkTypePalette | tvkRgbTypes);
}

void convertLevels(TVK_BITMAP& picture, const ColourTransform& transform)
{
    // Levels run from 0 to highest. With ColorUsed 16, highest is 15 and level 5 is converted as
    // 85; levels above 15 count as 15.
    const int highest = std::clamp<int>(picture.ColorUsed, 2, 256) - 1, key = picture.TransparentIndex;
    unsigned char levels[256];
    for (int i = 0; i < 256; ++i)
        levels[i] = transform.convertGrey(std::min(i, highest) * 255 / highest)[1];
    if (key >= 0 && key < 256) {
        // No other level may become the transparent one.
        const unsigned char newKey = levels[key];
        // newKey is a copy, because the table changes meanwhile. If the key becomes 200 and
        // another level does too, that one gets 201. Flipping the lowest bit stays within a byte.
        std::replace(levels, levels + 256, newKey, (unsigned char)(newKey ^ 1));
        // The replacement has changed the key's own entry as well, so it is put back.
        picture.TransparentIndex = levels[key] = newKey;
    }
    picture.ColorUsed = 256;
    for (int y = 0; y < picture.Height; ++y) {
        unsigned char* const row = tvkRow(&picture, y);
        std::transform(row, row + picture.Width, row, [&](unsigned char level) { return levels[level]; });
    }
}

void convertPixels(TVK_BITMAP& picture, const ColourTransform& transform, IccModel input)
{
    if (picture.Type == tvkTypeGrey)
        return convertLevels(picture, transform);
    // Only the colour map is converted; the indexes stay. Its step is 1, with red at 0, green at
    // 256 and blue at 512.
    if (picture.Type == tvkTypePalette)
        return transform.convertRgb(picture.ColorMap, 256, {1, 0, 256, 512});
    // The channels are equal where a grey profile applies, so green can stand for the level.
    if (input == IccModel::Grey)
        return eachPixel(picture, {0, 0, picture.Width, picture.Height},
                         [&](unsigned char& red, unsigned char& green, unsigned char& blue) {
                             const auto& colour = transform.convertGrey(green);
                             red = colour[0];
                             green = colour[1];
                             blue = colour[2];
                         });
    const RgbLayout layout = layoutOf(picture);
    tvkRowsInParallel(picture.Height, picture.BytesPerLine, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            transform.convertRgb(tvkRow(&picture, y), picture.Width, layout);
    });
}

// An empty profile removes the picture's.
void setProfile(TVK_BITMAP* picture, std::string_view profile)
{
    if (profile.empty())
        return tvkRemoveMetadata(&picture->Metadata, tvkMetaIcc);
    _tvk_metadatentry* const icc = tvkMetadataGet(&picture->Metadata, tvkMetaIcc, true);
    if (!icc || !tvkMetadataSet(icc, profile.data(), int(profile.size())))
        throw std::bad_alloc();
}

// Without a transform only the profile changes.
short apply(TVK_BITMAP* from, TVK_BITMAP* to, const ColourTransform* transform, IccModel input,
            std::string_view newProfile)
{
    const Pixels pixels = transform ? Pixels::Shallow : Pixels::AsStored;
    // The profile is set before the pixels, so a failure to store it throws with no pixel
    // converted yet.
    return tvkChange(from, to, nullptr, pixels, [&](TVK_BITMAP& picture, const Area&) {
        setProfile(&picture, newProfile);
        if (transform)
            convertPixels(picture, *transform, input);
    });
}

// Null if no conversion is needed or none is possible.
std::shared_ptr<const ColourTransform> neededTransform(const TVK_BITMAP& picture, std::string_view input,
                                                       std::string_view output)
{
    // Comparing the profiles first spares building a transform when they are equal.
    if (input == output || !describes(input, picture))
        return nullptr;
    const auto transform = ColourTransform::between(input, output);
    // Null stands for equal profiles, a profile that does not fit the picture, no available
    // transform or one without effect. Callers then leave the pixels alone.
    return transform && !transform->changesNothing() ? transform : nullptr;
}

short convertNamed(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded,
                   const Rendering& rendering)
{
    std::string input(ignoreEmbedded ? "" : embeddedProfile(bitmap->Metadata));
    // An embedded profile of model Other is set aside for the one that the caller names.
    const bool isAssumed = iccModelOf(input) == IccModel::Other;
    if (isAssumed)
        input = namedProfile(in);
    const std::string output = namedProfile(out);
    if (input.empty() || output.empty())
        return tvkCannotOpen;
    const bool isGrey = bitmap->Type == tvkTypeGrey, hasNone = isAssumed && (!in || !*in);
    // Bilevel pictures, and grey ones with neither a usable embedded profile nor a named one, stay
    // unchanged. The profiles were looked up before, so a missing one is reported even for these.
    if (bitmap->Type == tvkTypeBit || (isGrey && hasNone))
        return tvkOk;

    const IccModel model = iccModelOf(input);
    const bool needsRgb = iccModelOf(output) == IccModel::Rgb;
    // Unlike in describes, a grey picture may have an RGB profile here: its level stands for three
    // equal channels.
    const bool fits = describes(input, *bitmap) || (isGrey && model == IccModel::Rgb);
    const auto transform = fits ? ColourTransform::between(input, output, rendering) : nullptr;
    // Only a grey picture can go to an output that is not RGB.
    if (!transform || (!needsRgb && !isGrey))
        return tvkUnsuitable;
    // These pictures keep their type. With equal profiles the transform is left out and only the
    // profile is stored.
    if (!isGrey || !needsRgb)
        return apply(bitmap, nullptr, input == output ? nullptr : transform.get(), model, output);
    // A grey picture needs three channels before it can take the colours of an RGB output. The
    // copy in rgb is converted in place and handed over only if both steps succeed.
    return tvkInBytes(bitmap, nullptr, [&](TVK_BITMAP* grey, TVK_BITMAP* target) {
        OwnedBitmap rgb;
        if (const short stop = tvkConvertToTrueColour(grey, &rgb, tvkTypeRgb))
            return stop;
        const short stop = apply(&rgb, nullptr, transform.get(), model, output);
        return stop ? stop : rgb.handOver(grey, target);
    });
}

}  // namespace

short tvkConvertIccProfile(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded,
                           bool blackPoint, int intent)
{
    // Rendering takes the intent first, the reverse of the parameters here.
    return tvkCatch([&] { return convertNamed(bitmap, in, out, ignoreEmbedded, {intent, blackPoint}); });
}

bool tvkIsSrgb(const TVK_BITMAP* bitmap)
{
    const std::string_view profile = embeddedProfile(bitmap->Metadata);
    // A picture without a profile counts as sRGB. If the check throws, isSrgb stays false.
    bool isSrgb = profile.empty();
    if (!isSrgb)
        tvkTry([&] { isSrgb = !neededTransform(*bitmap, profile, srgbProfile()); });
    return isSrgb;
}

short tvkConvertToSrgb(TVK_BITMAP* from, TVK_BITMAP* to)
{
    return tvkConvertToProfile(from, to, nullptr);
}

short tvkConvertToProfile(TVK_BITMAP* from, TVK_BITMAP* to, const _tvk_metadatentry* profile)
{
    return tvkCatch([&] {
        const std::string_view own = embeddedProfile(from->Metadata), wanted = embeddedProfile(profile);
        // A picture without a profile is read as sRGB. When no profile is wanted, the pixels go to
        // sRGB and apply receives the empty view, which removes the stored profile.
        const std::string_view input = own.empty() ? srgbProfile() : own;
        const auto transform = neededTransform(*from, input, wanted.empty() ? srgbProfile() : wanted);
        return apply(from, to, transform.get(), iccModelOf(input), wanted);
    });
}
