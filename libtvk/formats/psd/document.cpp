#include "libtvk/formats/psd/document.h"

#include <algorithm>

#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/rows/bombs.h"

namespace {

short readHeader(_tvk_iostream_* stream, _ld_fileio* context, PsdDocument* document)
{
    const int mostChannels = 99, largestSide = 399999;
    ByteReader in(stream, 26);
    const uint32_t signature = in.be32();
    const int version = in.be16();
    in.skip(6);
    document->large = version == 2;
    document->channels = in.be16();
    const uint32_t height = in.be32(), width = in.be32();
    document->depth = in.be16();
    document->mode = in.be16();
    if (signature != be32Of("8BPS") || version < 1 || version > 2)
        return tvkNotRecognised;
    if (in.cut())
        return tvkReadError;
    if (document->channels < 1 || document->channels > mostChannels || height > largestSide ||
        width > largestSide)
        return tvkNotRecognised;
    document->height = int(height);
    document->width = int(width);
    if (document->depth > 8 && document->depth != 16)
        return tvkDecline(context, "PSD: Depth != 8/16!");
    const bool isUnassigned = document->mode > PsdCmyk && document->mode < PsdMultichannel;
    if (isUnassigned || document->mode > PsdLab)
        return tvkDecline(context, "PSD: Invalid Picture Mode !");
    return tvkOk;
}

// The merged picture is examined before it is delivered.
short checkSize(_ld_fileio* context, const PsdDocument& document)
{
    _ld_info info;
    LoadInfoInit(&info);
    info.Width = document.width;
    info.Height = document.height;
    info.BitsPerPlane = int16_t(std::min(document.depth, 8));
    return tvkCheckRows(context, info);
}

void readPalette(_tvk_iostream_* stream, PsdDocument* document)
{
    const uint32_t size = ByteReader(stream, 4).be32();
    const int64_t end = ftello(stream->File) + size;
    document->hasPalette = document->mode == PsdIndexed && size > 0;
    ByteReader(stream, std::min<size_t>(size, sizeof document->palette))
        .copy(document->palette, sizeof document->palette);
    fseeko(stream->File, end, SEEK_SET);
}

void takeThumbnail(const PsdResource& resource, int64_t place, PsdDocument* document)
{
    const uint32_t jpegFormat = 1;
    const size_t headSize = 28;
    ByteReader in(resource.data, resource.size);
    if (in.be32() != jpegFormat || resource.size <= headSize)
        return;
    document->thumbnailWidth = int(in.be32());
    document->thumbnailHeight = int(in.be32());
    document->thumbnail = place + int64_t(headSize);
}

int roundedFixed(uint32_t value)
{
    return int((uint64_t(value) + 0x8000) >> 16);
}

bool isInk(ByteReader& in, size_t channel)
{
    const size_t headSize = 4, recordSize = 13;
    const int spotColour = 2;
    return in.at(headSize + channel * recordSize + recordSize - 1).u8() == spotColour;
}

// What describes the picture wherever it is stored. The other resources belong to the document's layers and
// channels, or to the program.
bool isForPicture(int id)
{
    const int guides = 1032, copyrightFlag = 1034, address = 1035, firstPath = 2000, clippingPath = 2999;
    return id == PsdIptc || id == guides || id == copyrightFlag || id == address ||
           (id >= firstPath && id <= clippingPath);
}

void takeResource(const PsdResource& resource, int64_t place, _ld_fileio* context, PsdDocument* document)
{
    ByteReader in(resource.data, resource.size);
    ByteWriter entry;
    switch (resource.id) {
        case PsdResolution:
            document->xDpi = roundedFixed(in.be32());
            in.skip(4);  // display units
            document->yDpi = roundedFixed(in.be32());
            return;
        case PsdVersion:
            in.skip(4);
            if (resource.size > 4)
                document->merged = in.u8() ? PsdDocument::Merged : PsdDocument::NotMerged;
            return;
        case PsdTransparentIndex:
            document->transparentIndex = in.be16();
            return;
        case PsdAlphaIds:
            if (resource.size >= 4)
                document->firstAlpha = in.be32() == 0 ? PsdDocument::Transparency : PsdDocument::Selection;
            return;
        case PsdInks:
            if (document->mode == PsdMultichannel && document->channels >= 4 && isInk(in, 3))
                document->mode = PsdCmyk;  // as which it was made
            return;
        case PsdThumbnail:
            return takeThumbnail(resource, place, document);
        case PsdIccProfile:
            return AddMetadata(context, tvkMetaIcc, resource.data, int(resource.size));
        case PsdXmp:
            return AddMetadata(context, tvkMetaXmp, resource.data, int(resource.size));
        case PsdExif:
            entry.put(PsdExifName, sizeof PsdExifName);
            entry.put(resource.data, resource.size);
            return AddMetadata(context, tvkMetaExif, entry.data(), int(entry.size()));
    }
}

// False when the file ends inside the section.
bool readResources(_tvk_iostream_* stream, _ld_fileio* context, PsdDocument* document)
{
    ByteReader length(stream, 4);
    const uint32_t size = length.be32();
    const int64_t start = ftello(stream->File);
    ByteReader in(stream, size);
    PsdResource resource;
    ByteWriter kept;
    while (tvkReadResource(in, &resource)) {
        takeResource(resource, start + (resource.data - (in.data() - in.position())), context, document);
        if (isForPicture(resource.id))
            tvkWriteResource(kept, resource);
    }
    tvkAddImageResources(context, kept.data(), kept.size());
    fseeko(stream->File, start + size, SEEK_SET);
    return !length.cut() && in.size() == size;
}

}  // namespace

int PsdDocument::colours() const
{
    switch (mode) {
        case PsdRgb:
        case PsdLab:
        case PsdMultichannel:
            return 3;
        case PsdCmyk:
            return 4;
        default:
            return 1;
    }
}

short tvkReadPsdDocument(_tvk_iostream_* stream, _ld_fileio* context, PsdDocument* document)
{
    *document = {};
    document->transparentIndex = -1;
    if (const short refusal = readHeader(stream, context, document))
        return refusal;
    if (const short refusal = checkSize(context, *document))
        return refusal;
    readPalette(stream, document);
    if (!readResources(stream, context, document))
        return tvkReadError;
    document->layers = tvkReadPsdLayers(stream, document->large);
    document->mergedPlace = ftello(stream->File);
    return tvkOk;
}
