// Colour profiles. Pixels and profile change together or not at all.
#pragma once

#include "libtvk/api/bitmap.h"

// From the picture's own profile, or from `in` when it has none or that is to be ignored, to `out`, which
// becomes its profile. Both are paths or "*srgb", "*LabD65", "*XYZ", "*Gray22", "*null"; none is sRGB. Grey
// becomes RGB for an RGB profile. One-bit pictures stay as they are, and so does grey without any profile.
// Answers tvkCannotOpen for a profile that cannot be read, tvkUnsuitable for one of another colour model.
short tvkConvertIccProfile(TVK_BITMAP* bitmap, const char* in, const char* out, bool ignoreEmbedded,
                           bool blackPoint, int intent);

// Whether the picture looks right without its profile: it has none, one that does what sRGB does, or one that
// is of no use for its pixels.
bool tvkIsSrgb(const TVK_BITMAP* bitmap);
// Takes the profile away and keeps the look, for the screen or a file without a profile. The type stays, and
// where tvkIsSrgb holds, every pixel. Without a destination in place.
short tvkConvertToSrgb(TVK_BITMAP* from, TVK_BITMAP* to);
// The same towards another picture's profile, which may be null.
short tvkConvertToProfile(TVK_BITMAP* from, TVK_BITMAP* to, const _tvk_metadatentry* profile);
