// Finds a picture's XMP sidecars. Photo archives often come from case-insensitive file systems.
#pragma once

#include <QStringList>

struct PathParts;

enum class SidecarSearch {
    Quick,     // in a large folder that keeps changing, a name in another case may be found a little later
    Thorough,  // for callers that create a sidecar if none is found
};

// The base name plus ".xmp", then the full name plus ".xmp"; only if there is neither, both ignoring case.
// One of them may belong to another picture of the same base name. Thread-safe.
QStringList findSidecars(const PathParts& picture, SidecarSearch search);
