#include "libtvk/formats/psd/psd.h"

bool tvkReadResource(ByteReader& in, PsdResource* resource)
{
    const uint8_t* const signature = in.take(4);
    if (!signature || memcmp(signature, "8BIM", 4))
        return false;
    resource->id = in.be16();
    in.skip(in.u8() | 1);  // the name: with its length byte, padded to an even size
    resource->size = in.be32();
    resource->data = in.take(resource->size);
    if (resource->size & 1 && in.left() > 0)
        in.skip(1);
    return resource->data;
}

void tvkWriteResource(ByteWriter& out, const PsdResource& resource)
{
    out.put("8BIM", 4);
    out.be16(resource.id);
    out.be16(0);  // no name
    out.be32(uint32_t(resource.size));
    out.put(resource.data, resource.size);
}
