#include "libtvk/core/bitmap/colourmodels.h"

#include <lcms2.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <vector>

#include "libtvk/api/profile.h"
#include "libtvk/core/exceptions.h"
#include "libtvk/core/fast.h"
#include "libtvk/core/threads.h"

namespace {

struct ProfileCloser {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};
struct TransformDeleter {
    void operator()(void* transform) const { cmsDeleteTransform(transform); }
};
typedef std::unique_ptr<void, ProfileCloser> Profile;
typedef std::unique_ptr<void, TransformDeleter> Transform;

Profile greyProfile(double gamma)
{
    cmsToneCurve* const curve = cmsBuildGamma(nullptr, gamma);
    Profile profile(cmsCreateGrayProfile(cmsD50_xyY(), curve));
    cmsFreeToneCurve(curve);
    return profile;
}

// A built-in name or a path; an empty name is sRGB.
Profile openProfile(const char* name)
{
    if (!name || !*name || !strcmp(name, "*srgb"))
        return Profile(cmsCreate_sRGBProfile());
    if (!strcmp(name, "*LabD65")) {
        cmsCIExyY white;
        cmsWhitePointFromTemp(&white, 6504);
        return Profile(cmsCreateLab4Profile(&white));
    }
    if (!strcmp(name, "*XYZ"))
        return Profile(cmsCreateXYZProfile());
    if (!strcmp(name, "*Gray22"))
        return greyProfile(2.2);
    if (!strcmp(name, "*null"))
        return Profile(cmsCreateNULLProfile());
    return Profile(cmsOpenProfileFromFile(name, "r"));
}

Profile embeddedProfile(const _tvk_metadatentry* list)
{
    const _tvk_metadatentry* const icc = tvkHasIccProfile(list);
    return icc ? Profile(cmsOpenProfileFromMem(icc->Data, cmsUInt32Number(icc->Size))) : nullptr;
}

// The layout word that little CMS has for a bitmap's pixels.
cmsUInt32Number pixelFormat(const TVK_BITMAP* bitmap)
{
    const int bytes = bitmap->BitsPerComponent > 8 ? 2 : 1;
    const cmsUInt32Number depth = BYTES_SH(bytes);
    switch (bitmap->Type) {
        case tvkTypeGrey:
            return COLORSPACE_SH(PT_GRAY) | CHANNELS_SH(1) | depth;
        case tvkTypeRgb:
            return COLORSPACE_SH(PT_RGB) | CHANNELS_SH(3) | depth;
        case tvkTypeRgba:
            return COLORSPACE_SH(PT_RGB) | EXTRA_SH(1) | CHANNELS_SH(3) | depth;
        case tvkTypeBgr:
            return COLORSPACE_SH(PT_RGB) | CHANNELS_SH(3) | depth | DOSWAP_SH(1);
        case tvkTypeAbgr:
            return COLORSPACE_SH(PT_RGB) | EXTRA_SH(1) | CHANNELS_SH(3) | depth | DOSWAP_SH(1);
        case tvkTypeBgra:
            return COLORSPACE_SH(PT_RGB) | EXTRA_SH(1) | CHANNELS_SH(3) | depth | DOSWAP_SH(1) |
                   SWAPFIRST_SH(1);
        case tvkTypeArgb:
            return COLORSPACE_SH(PT_RGB) | EXTRA_SH(1) | CHANNELS_SH(3) | depth | SWAPFIRST_SH(1);
        case tvkTypeCmyk:
            return COLORSPACE_SH(PT_CMYK) | CHANNELS_SH(4) | depth;
        default:
            return 0;
    }
}

bool fits(cmsHPROFILE profile, cmsUInt32Number format)
{
    return profile && int(T_COLORSPACE(format)) == _cmsLCMScolorSpace(cmsGetColorSpace(profile));
}

// convertRows(first, end) for all rows, shared among threads.
template <class ConvertRows>
void inParallel(const TVK_BITMAP* bitmap, const ConvertRows& convertRows)
{
    const int64_t height = bitmap->Height;
    const int parts = int(std::min<int64_t>(tvkPartsFor(height * bitmap->BytesPerLine), height));
    tvkInParallel(
        parts, [&](int part) { convertRows(int(height * part / parts), int(height * (part + 1) / parts)); });
}

// Four-byte rows become three-byte rows in the same memory: no row ends behind the place where it began.
template <class ConvertRow>
void shrinkToRgb(TVK_BITMAP* bitmap, const ConvertRow& convertRow)
{
    const size_t used = size_t(bitmap->Width) * 3;
    inParallel(bitmap, [&](int first, int end) {
        std::vector<unsigned char> rgb(used);
        for (int y = first; y < end; ++y) {
            convertRow(tvkRow(bitmap, y), rgb.data());
            memcpy(tvkRow(bitmap, y), rgb.data(), used);
        }
    });
    const size_t pack = bitmap->Pack, rowBytes = (used + pack - 1) / pack * pack;
    for (int y = 0; y < bitmap->Height; ++y) {
        unsigned char* const row = bitmap->Data + size_t(y) * rowBytes;
        memmove(row, tvkRow(bitmap, y), used);
        memset(row + used, 0, rowBytes - used);
    }
    bitmap->BytesPerLine = int(rowBytes);
    bitmap->Type = tvkTypeRgb;
    bitmap->BytePerPixel = bitmap->ComponentsPerPixel = 3;
}

TVK_FAST
void plainCmykRow(const unsigned char* cmyk, unsigned char* rgb, int pixels, unsigned char inversion)
{
    for (int x = 0; x < pixels; ++x) {
        const unsigned light = cmyk[4 * x + 3] ^ inversion;
        for (int c = 0; c < 3; ++c)
            rgb[3 * x + c] = (unsigned char)((cmyk[4 * x + c] ^ inversion) * light / 255);
    }
}

TVK_FAST
void onWhiteRow(const unsigned char* rgba, unsigned char* rgb, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        for (int c = 0; c < 3; ++c)
            rgb[3 * x + c] = (unsigned char)(255 - (255 - rgba[4 * x + c]) * rgba[4 * x + 3] / 255);
}

// CIE L*a*b* of the printing white to sRGB. The colour engine's tables for it miss pure white.
class LabConverter {
public:
    LabConverter()
    {
        for (int i = 0; i <= steps; ++i) {
            const double light = double(i) / steps;
            const double level =
                light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
            levels[i] = (unsigned char)(level * 255 + 0.5);
        }
    }

    // a and b with an offset of 128.
    void convert(unsigned char* pixel) const
    {
        const float y = (float(pixel[0]) * 100 / 255 + 16) / 116;
        const float light[3] = {0.96422f * cube(y + float(pixel[1] - 128) / 500), cube(y),
                                0.82521f * cube(y - float(pixel[2] - 128) / 200)};
        static const float toRgb[3][3] = {{3.1338561f, -1.6168667f, -0.4906146f},
                                          {-0.9787684f, 1.9161415f, 0.0334540f},
                                          {0.0719453f, -0.2289914f, 1.4052427f}};
        for (int c = 0; c < 3; ++c) {
            const float sum = toRgb[c][0] * light[0] + toRgb[c][1] * light[1] + toRgb[c][2] * light[2];
            pixel[c] = levels[int(std::clamp(sum, 0.0f, 1.0f) * steps + 0.5f)];
        }
    }

private:
    static const int steps = 8192;
    unsigned char levels[steps + 1];

    static float cube(float value)
    {
        return value > 6.0f / 29 ? value * value * value : (value - 4.0f / 29) * 3 * 36 / 841;
    }
};

bool storeProfile(TVK_BITMAP* bitmap, cmsHPROFILE profile)
{
    cmsUInt32Number size = 0;
    if (!cmsSaveProfileToMem(profile, nullptr, &size) || size == 0)
        return false;
    std::vector<unsigned char> data(size);
    _tvk_metadatentry* const icc = tvkMetadataGet(&bitmap->Metadata, tvkMetaIcc, true);
    return icc && cmsSaveProfileToMem(profile, data.data(), &size) &&
           tvkMetadataSet(icc, data.data(), int(size));
}

short convertProfile(TVK_BITMAP* bitmap, Profile input, const Profile& output, int intent)
{
    const cmsUInt32Number format = pixelFormat(bitmap);
    for (const auto& named : {std::make_pair(input.get(), "Input"), std::make_pair(output.get(), "Output")})
        if (!fits(named.first, format)) {
            fprintf(stderr, "ICC: %s profile is not operating in proper color space\n", named.second);
            return tvkUnsuitable;
        }
    const Transform transform(cmsCreateTransform(input.get(), format, output.get(), format,
                                                 cmsUInt32Number(intent),
                                                 T_EXTRA(format) ? cmsFLAGS_COPY_ALPHA : 0));
    // Pixels and profile change together or not at all.
    if (!transform || !storeProfile(bitmap, output.get()))
        return tvkUnsuitable;
    inParallel(bitmap, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            cmsDoTransform(transform.get(), tvkRow(bitmap, y), tvkRow(bitmap, y),
                           cmsUInt32Number(bitmap->Width));
    });
    return tvkOk;
}

}  // namespace

void tvkCmykToRgb(TVK_BITMAP* bitmap, bool inverted, const _tvk_metadatentry* metadata,
                  const char* otherProfile, int intent)
{
    const int width = bitmap->Width;
    const cmsUInt32Number format = inverted ? TYPE_CMYK_8_REV : TYPE_CMYK_8;
    Profile inks = embeddedProfile(metadata);
    if (otherProfile && !fits(inks.get(), format))
        inks = openProfile(otherProfile);
    if (fits(inks.get(), format)) {
        const Profile srgb(cmsCreate_sRGBProfile());
        const Transform transform(
            cmsCreateTransform(inks.get(), format, srgb.get(), TYPE_RGB_8, cmsUInt32Number(intent), 0));
        if (transform)
            return shrinkToRgb(bitmap, [&](const unsigned char* cmyk, unsigned char* rgb) {
                cmsDoTransform(transform.get(), cmyk, rgb, cmsUInt32Number(width));
            });
    }
    // Light is what ink leaves of white: inverted levels are light already.
    const unsigned char inversion = inverted ? 0 : 255;
    shrinkToRgb(bitmap, [&](const unsigned char* cmyk, unsigned char* rgb) {
        plainCmykRow(cmyk, rgb, width, inversion);
    });
}

void tvkLabToRgb(TVK_BITMAP* bitmap, bool isSigned)
{
    const LabConverter converter;
    const int offset = isSigned ? 128 : 0;
    inParallel(bitmap, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            unsigned char* pixel = tvkRow(bitmap, y);
            for (int x = 0; x < bitmap->Width; ++x, pixel += bitmap->BytePerPixel) {
                pixel[1] ^= offset;
                pixel[2] ^= offset;
                converter.convert(pixel);
            }
        }
    });
}

void tvkDropAlpha(TVK_BITMAP* bitmap)
{
    shrinkToRgb(bitmap,
                [&](const unsigned char* rgba, unsigned char* rgb) { onWhiteRow(rgba, rgb, bitmap->Width); });
}

void tvkConvertIccProfile(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded, bool,
                          int intent)
{
    if (!pixelFormat(bitmap))
        return;
    Profile embedded = ignoreEmbedded ? nullptr : embeddedProfile(bitmap->Metadata);
    tvkCatch([&] {
        return convertProfile(bitmap, embedded ? std::move(embedded) : openProfile(in), openProfile(out),
                              intent);
    });
}
