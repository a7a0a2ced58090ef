// ICC profiles as raw bytes.
#pragma once

#include <string>
#include <string_view>

#include "libtvk/api/metadata.h"

enum class IccModel { Other, Grey, Rgb, Cmyk };

IccModel iccModelOf(std::string_view profile);  // by its header alone

// Serialises and closes a Little CMS profile, which may be null. Its date is set to a constant, so that equal
// pictures give equal files.
std::string closeToBytes(void* profile);

std::string_view srgbProfile();
std::string_view embeddedProfile(const _tvk_metadatentry* list);  // empty without one
// `name` is a built-in name or a path; no name means sRGB. Empty if the file cannot be read.
std::string namedProfile(const char* name);
