// ICC colour profiles. The pixels and the profile change together or not at all.
#pragma once

#include "libtvk/api/bitmap.h"

// Converts the picture to the profile `out` and attaches that. The source is the embedded profile, or `in` if
// there is none or it is to be ignored. Both are paths or "*srgb", "*LabD65", "*XYZ", "*Gray22", "*null"; the
// default is sRGB. Grey becomes RGB for an RGB profile. One-bit pictures, and grey ones without any profile,
// are left unchanged. Returns tvkCannotOpen for an unreadable profile, and tvkUnsuitable for one of another
// colour model.
short tvkConvertIccProfile(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded,
                           bool blackPoint, int intent);

// Whether the picture looks right without its profile: it has none, the profile is equivalent to sRGB, or it
// does not apply to this type of pixels.
bool tvkIsSrgb(const TVK_BITMAP* bitmap);
// Converts to sRGB and removes the profile, for the screen or for a file without a profile. The pixel type is
// kept, and if tvkIsSrgb is true, so are the pixel values. Works in place without a destination.
short tvkConvertToSrgb(TVK_BITMAP* from, TVK_BITMAP* to);
// The same with another picture's profile as the target, which may be null.
short tvkConvertToProfile(TVK_BITMAP* from, TVK_BITMAP* to, const _tvk_metadatentry* profile);
