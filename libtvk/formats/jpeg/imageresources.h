// Photoshop's image resources in JPEG files. A block that is too long for one marker goes on in further ones,
// each with the same name in front. The cuts may go through a resource.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "libtvk/core/asciitext.h"

const int jpegLargestMarker = 65533;  // bytes of content
const std::string_view jpegResourcesName("Photoshop 3.0\0", 14);

// Appends a marker's part to the block, which begins with the name. False for other content.
inline bool jpegJoinResources(std::string* block, std::string_view marker)
{
    if (!beginsWith(marker, jpegResourcesName))
        return false;
    *block += marker.substr(block->empty() ? 0 : jpegResourcesName.size());
    return true;
}

// Calls write(part) for each marker that the block needs. The parts lack the name.
template <class Write>
void jpegSplitResources(std::string_view block, const Write& write)
{
    const size_t room = size_t(jpegLargestMarker) - jpegResourcesName.size();
    if (beginsWith(block, jpegResourcesName))
        block.remove_prefix(jpegResourcesName.size());
    for (size_t at = 0; at < block.size(); at += room)
        write(block.substr(at, room));
}
