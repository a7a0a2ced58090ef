#include "colour.h"

#include <lcms2.h>

#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include "fast.h"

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
    return int(T_COLORSPACE(format)) == _cmsLCMScolorSpace(cmsGetColorSpace(profile));
}

// Four-byte rows become three-byte rows in the same memory: no row ends behind the place where it began.
template <class ConvertRow>
void shrinkToRgb(TVK_BITMAP* bitmap, const ConvertRow& convertRow)
{
    const int pack = bitmap->Pack;
    const int rowBytes = (bitmap->Width * 3 + pack - 1) / pack * pack;
    std::vector<unsigned char> rgb(size_t(rowBytes), 0);
    for (int y = 0; y < bitmap->Height; ++y) {
        convertRow(tvkRow(bitmap, y), rgb.data());
        memcpy(bitmap->Data + ptrdiff_t(y) * rowBytes, rgb.data(), size_t(rowBytes));
    }
    bitmap->BytesPerLine = rowBytes;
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

void storeProfile(TVK_BITMAP* bitmap, cmsHPROFILE profile)
{
    cmsUInt32Number size = 0;
    if (!cmsSaveProfileToMem(profile, nullptr, &size) || size == 0)
        return;
    std::vector<unsigned char> data(size);
    if (!cmsSaveProfileToMem(profile, data.data(), &size))
        return;
    if (_tvk_metadatentry* const icc = tvkMetadataGet(&bitmap->Metadata, tvkMetaIcc, true))
        tvkMetadataSet(icc, data.data(), int(size));
}

}  // namespace

void tvkCmykToRgb(TVK_BITMAP* bitmap, bool inverted, const void* profile, int profileSize, int intent)
{
    const int width = bitmap->Width;
    if (profile) {
        const Profile in(cmsOpenProfileFromMem(profile, cmsUInt32Number(profileSize)));
        const Profile out(cmsCreate_sRGBProfile());
        const cmsUInt32Number format = inverted ? TYPE_CMYK_8_REV : TYPE_CMYK_8;
        Transform transform;
        if (in && fits(in.get(), format))
            transform.reset(
                cmsCreateTransform(in.get(), format, out.get(), TYPE_RGB_8, cmsUInt32Number(intent), 0));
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
    const Profile lab(cmsCreateLab4Profile(nullptr)), srgb(cmsCreate_sRGBProfile());
    const Transform transform(
        cmsCreateTransform(lab.get(), TYPE_Lab_8, srgb.get(), TYPE_RGB_8, INTENT_RELATIVE_COLORIMETRIC, 0));
    if (!transform)
        return;
    for (int y = 0; y < bitmap->Height; ++y) {
        unsigned char* const row = tvkRow(bitmap, y);
        if (isSigned)
            for (int x = 0; x < bitmap->Width; ++x) {
                row[3 * x + 1] ^= 128;
                row[3 * x + 2] ^= 128;
            }
        cmsDoTransform(transform.get(), row, row, cmsUInt32Number(bitmap->Width));
    }
}

void tvkDropAlpha(TVK_BITMAP* bitmap)
{
    shrinkToRgb(bitmap,
                [&](const unsigned char* rgba, unsigned char* rgb) { onWhiteRow(rgba, rgb, bitmap->Width); });
}

void tvkConvertIccProfile(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded, bool,
                          int intent)
{
    const cmsUInt32Number format = pixelFormat(bitmap);
    if (!format)
        return;
    Profile input = ignoreEmbedded ? nullptr : embeddedProfile(bitmap->Metadata);
    if (!input)
        input = openProfile(in);
    const Profile output = openProfile(out);
    if (!input || !fits(input.get(), format)) {
        fputs("ICC: Input profile is not operating in proper color space\n", stderr);
        return;
    }
    if (!output || !fits(output.get(), format)) {
        fputs("ICC: Output profile is not operating in proper color space\n", stderr);
        return;
    }
    const Transform transform(cmsCreateTransform(input.get(), format, output.get(), format,
                                                 cmsUInt32Number(intent),
                                                 T_EXTRA(format) ? cmsFLAGS_COPY_ALPHA : 0));
    if (!transform)
        return;
    for (int y = 0; y < bitmap->Height; ++y)
        cmsDoTransform(transform.get(), tvkRow(bitmap, y), tvkRow(bitmap, y), cmsUInt32Number(bitmap->Width));
    storeProfile(bitmap, output.get());
}
