// Which file is a picture's XMP sidecar. Archives come from systems that ignore the case of names.
#pragma once

#include <QString>

struct PathParts;

enum class SidecarSearch {
    Quick,     // in a large folder that keeps changing, a name in another case may be found a little later
    Thorough,  // for those who make a new sidecar when there is none
};

// The base name with ".xmp", or else the whole name with it; without either, the same in any case. Empty when
// there is none. For all threads.
QString findSidecar(const PathParts& picture, SidecarSearch search);
