/*
 * Reads, writes and filters image resource blocks. tvkReadResource takes one block and moves the
 * reader past it, so tvkCopyResources can call it until it fails and hand the blocks it keeps to
 * tvkWriteResource. Names and data are pointers to what the reader returned, not copies.
 */
#include "libtvk/formats/psd/psd.h"

bool tvkReadResource(ByteReader& in, PsdResource* resource)
{
    const uint8_t* const signature = in.take(4);
    if (!signature || memcmp(signature, "8BIM", 4))
        return false;
    resource->id = in.be16();
    const size_t nameLength = size_t(in.u8());
    // A name of 4 takes 5 bytes, one of 5 also 5, and an empty one 1.
    const uint8_t* const name = in.take(nameLength | 1);  // with its length byte, padded to an even size
    if (!name)
        return false;
    resource->name = {reinterpret_cast<const char*>(name), nameLength};
    resource->size = in.be32();
    resource->data = in.take(resource->size);
    // The last block may lack its padding byte.
    if (resource->size & 1 && in.left() > 0)
        in.skip(1);
    return resource->data;
}

void tvkWriteResource(ByteWriter& out, const PsdResource& resource)
{
    out.put("8BIM", 4);
    out.be16(resource.id);
    out.u8(int(resource.name.size()));
    out.put(resource.name.data(), resource.name.size());
    // The length byte counts too: a name of 4 gets one zero, a name of 5 none.
    out.fill(0, ~resource.name.size() & 1);
    out.be32(uint32_t(resource.size));
    out.put(resource.data, resource.size);
    out.fill(0, resource.size & 1);
}

void tvkCopyResources(ByteReader in, ByteWriter& out, bool withIptc)
{
    PsdResource resource;
    while (tvkReadResource(in, &resource))
        switch (resource.id) {
            case PsdResolution:
            case PsdOldThumbnail:
            case PsdThumbnail:
            case PsdIccProfile:
            case PsdExif:
            case PsdXmp:
                break;
            case PsdIptc:
                if (!withIptc)
                    break;
                [[fallthrough]];
            default:
                tvkWriteResource(out, resource);
        }
}
