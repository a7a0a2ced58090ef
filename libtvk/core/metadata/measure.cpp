/*
 * Keeps the budget for metadata in the context and judges whether XMP and IPTC are small enough to
 * parse. Callers ask for room before they count a block, and a refusal marks the context for good.
 */
#include "libtvk/core/metadata/measure.h"

#include "libtvk/core/metadata/xmlextent.h"

bool tvkHasRoomForMetadata(_ld_fileio* context, uint64_t size)
{
    // The first comparison keeps the subtraction from going negative, which the unsigned cast
    // would turn into a huge room.
    const bool hasRoom = context->MetadataSize <= tvkMaxMetadataSize &&
                         size <= uint64_t(tvkMaxMetadataSize - context->MetadataSize) &&
                         context->MetadataBlocks < tvkMostMetadataBlocks;
    context->LeavesMetadata |= !hasRoom;
    return hasRoom;
}

void tvkCountMetadata(_ld_fileio* context, size_t size)
{
    context->MetadataSize += int(size);
    ++context->MetadataBlocks;
}

bool tvkIsXmpFitToParse(std::string_view packet)
{
    const int deepestElement = 100, mostNamespaces = 1000, mostSiblings = 5000, mostParts = 50000,
              mostReferences = 200000;
    const XmlExtent extent = extentOfXml(packet);
    return extent.depth <= deepestElement && extent.namespaces <= mostNamespaces &&
           extent.siblings <= mostSiblings && extent.parts <= mostParts &&
           extent.references <= mostReferences;
}

bool tvkIsIptcFitToParse(std::string_view block)
{
    const std::string_view textMark = "\x1C\2";
    int datasets = 0;
    // Counts the two bytes wherever they occur, so a match inside a text adds to the number too.
    for (size_t at = 0; (at = block.find(textMark, at)) != block.npos; at += textMark.size())
        ++datasets;
    return datasets <= tvkMostIptcDatasets;
}
