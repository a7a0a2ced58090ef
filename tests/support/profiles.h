// Colour profiles made by the colour engine, without the library under test.
#pragma once

#include <lcms2.h>

#include <string>

#include "libtvk/api/bitmap.h"

// Closes the profile.
inline std::string profileBytes(cmsHPROFILE profile)
{
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string data(size, '\0');
    cmsSaveProfileToMem(profile, &data[0], &size);
    cmsCloseProfile(profile);
    return data;
}

const cmsCIExyYTRIPLE srgbPrimaries = {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
const cmsCIExyYTRIPLE widePrimaries = {{0.68, 0.32, 1}, {0.265, 0.69, 1}, {0.15, 0.06, 1}};  // as on phones

// Gamma 0 is the curve of sRGB. Without primaries the profile is for grey.
inline std::string makeProfile(const cmsCIExyYTRIPLE* primaries, double gamma)
{
    const cmsCIExyY white = {0.3127, 0.3290, 1};
    const double srgb[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    cmsToneCurve* const curve =
        gamma > 0 ? cmsBuildGamma(nullptr, gamma) : cmsBuildParametricToneCurve(nullptr, 4, srgb);
    cmsToneCurve* const curves[] = {curve, curve, curve};
    const std::string profile = profileBytes(primaries ? cmsCreateRGBProfile(&white, primaries, curves)
                                                       : cmsCreateGrayProfile(cmsD50_xyY(), curve));
    cmsFreeToneCurve(curve);
    return profile;
}

// The sRGB primaries with a linear tone curve: its level 128 is 188 in sRGB.
inline std::string linearProfile()
{
    return makeProfile(&srgbPrimaries, 1);
}

inline void setBlock(TVK_BITMAP& picture, int type, const std::string& data)
{
    if (!data.empty())
        tvkMetadataSet(tvkMetadataGet(&picture.Metadata, type, true), data.data(), int(data.size()));
}

inline std::string blockOf(const TVK_BITMAP& picture, int type)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(picture.Metadata, type);
    return entry ? std::string(entry->Data, entry->Data + entry->Size) : std::string();
}
