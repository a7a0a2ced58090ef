// Colour profiles as the bytes of their files.
#pragma once

#include <string>
#include <string_view>

#include "libtvk/api/metadata.h"

enum class IccModel { Other, Grey, Rgb, Cmyk };

IccModel iccModelOf(std::string_view profile);  // by its header alone

// Closes a profile of the colour engine, which may be null. Its date becomes a fixed one, so that equal
// pictures give equal files.
std::string closeToBytes(void* profile);

std::string_view srgbProfile();
std::string_view embeddedProfile(const _tvk_metadatentry* list);  // empty without one
// A built-in name or a path; no name is sRGB. Empty when the file cannot be read.
std::string namedProfile(const char* name);
