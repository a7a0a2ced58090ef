// Finds a picture's XMP sidecar. Photo archives often come from case-insensitive file systems.
#pragma once

#include <QString>

struct PathParts;

enum class SidecarSearch {
    Quick,     // in a large folder that keeps changing, a name in another case may be found a little later
    Thorough,  // for callers that create a sidecar if none is found
};

// Tries the base name plus ".xmp", then the full name plus ".xmp", then both ignoring case. Empty if there is
// none. Thread-safe.
QString findSidecar(const PathParts& picture, SidecarSearch search);
