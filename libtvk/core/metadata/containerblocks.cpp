/*
 * Turns metadata blocks from containers into the form that AddMetadata stores, and back again for
 * saving. The add functions put the missing prefix in front of a copy and hand it to AddMetadata.
 * Bare IPTC takes a detour through the image resource function and so gets both wrappers. For a
 * save, tvkBlockToWrite looks up the stored block and cuts the EXIF prefix off.
 */
#include "libtvk/core/metadata/containerblocks.h"

#include <string>

#include "libtvk/core/metadata/measure.h"

namespace {

const char exifName[] = "Exif\0";
// The literal's own closing zero counts too: four letters and two zero bytes make 6.
const size_t exifNameSize = sizeof exifName;

bool wantsBlock(_ld_fileio* context, size_t size)
{
    return context->Params.Flags & tvkLoadMetadata && size > 0 && tvkHasRoomForMetadata(context, size);
}

}  // namespace

void tvkAddTiffAsExif(_ld_fileio* context, const void* data, size_t size)
{
    // The memcmp below reads 6 bytes, so shorter data must not get there.
    if (size < 8 || !wantsBlock(context, size))
        return;
    const bool named = !memcmp(data, exifName, exifNameSize);
    std::string block(exifName, named ? 0 : exifNameSize);
    block.append(static_cast<const char*>(data), size);
    AddMetadata(context, tvkMetaExif, block.data(), int(block.size()));
}

void tvkAddImageResources(_ld_fileio* context, const void* data, size_t size)
{
    if (!wantsBlock(context, size))
        return;
    static const char name[] = "Photoshop 3.0";
    std::string block(name, sizeof name);
    block.append(static_cast<const char*>(data), size);
    AddMetadata(context, tvkMetaIptc, block.data(), int(block.size()));
}

void tvkAddBareIptc(_ld_fileio* context, const void* data, size_t size)
{
    if (!wantsBlock(context, size))
        return;
    static const char head[] = "8BIM\4\4\0";  // the resource's number, and no name
    std::string resource(head, sizeof head);
    // The size is written big-endian: 300 becomes 0, 0, 1, 44.
    for (int shift = 24; shift >= 0; shift -= 8)
        resource += char(size >> shift);
    resource.append(static_cast<const char*>(data), size);
    // The 14 + 8 + 4 bytes in front keep an odd size odd, for which AddMetadata adds a padding
    // zero.
    tvkAddImageResources(context, resource.data(), resource.size());
}

bool tvkIsKept(const TVK_SAVE_PARAMS& params, int type)
{
    switch (type) {
        case tvkMetaExif:
            return params.KeepExif;
        case tvkMetaIptc:
            return params.KeepIptc;
        case tvkMetaXmp:
        case tvkMetaPngTexts:  // most have a counterpart in XMP
            return params.KeepXmp;
        case tvkMetaIcc:
            return params.Flags & tvkSaveKeepIcc;
        default:
            return false;
    }
}

tvkBlock tvkBlockToWrite(const _sv_fileio& context, int type)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(context.Metadata, type);
    const int skipped = type == tvkMetaExif ? int(exifNameSize) : 0;
    if (!entry || entry->Size <= skipped || !tvkIsKept(context.Params, type))
        return {nullptr, 0};
    // Points into the entry, so the block is valid until the entry changes.
    return {entry->Data + skipped, size_t(entry->Size - skipped)};
}
