// What HEIF and AVIF files hold beside their picture: further pictures, and the films of telephones and
// cameras.
#include <set>

#include "libtvk/formats-outside/heif/heif.h"
#include "libtvk/formats-outside/shared/boxes.h"

namespace {

const char pictureTypes[] = "hvc1 av01 avc1 vvc1 jpeg j2k1 unci grid iovl iden";

const size_t mostPictures = 1 << 16;  // the tiles of the largest grid

// The items of a "meta" box.
struct Items {
    uint32_t primary = 0;
    std::set<uint32_t> pictures;  // not more than one above mostPictures
    bool hasGainMap = false;
};

void readPictures(FileBytes& file, const Box& list, Items* items)
{
    const bool isShort = file.u8(list.start) == 0;
    tvkEachBox(file, list.start + (isShort ? 6 : 8), list.end, [&](const Box& entry) {
        const int version = file.u8(entry.start), idSize = version == 2 ? 2 : 4;
        const bool isHidden = file.u8(entry.start + 3) & 1;
        const int64_t id = entry.start + 4;
        const uint32_t type = file.u32(id + idSize + 2);
        if (type == be32Of("tmap"))
            items->hasGainMap = true;
        else if (version >= 2 && !isHidden && items->pictures.size() <= mostPictures &&
                 tvkIsListed(type, pictureTypes))
            items->pictures.insert(idSize == 2 ? file.u16(id) : file.u32(id));
    });
}

// Thumbnails and auxiliary pictures refer to the one that they belong to, and a picture refers to its tiles.
void removeParts(FileBytes& file, const Box& references, Items* items)
{
    const int idSize = file.u8(references.start) == 0 ? 2 : 4;
    const auto idAt = [&](int64_t at) { return idSize == 2 ? file.u16(at) : file.u32(at); };
    tvkEachBox(file, references.start + 4, references.end, [&](const Box& reference) {
        if (tvkIsListed(reference.type, "thmb auxl"))
            items->pictures.erase(idAt(reference.start));
        int64_t tile = reference.start + idSize + 2;
        for (; reference.type == be32Of("dimg") && tile < reference.end && tile < file.size(); tile += idSize)
            items->pictures.erase(idAt(tile));
    });
}

uint32_t judgeItems(FileBytes& file, const Box& meta)
{
    Items items;
    tvkEachBox(file, meta.start + 4, meta.end, [&](const Box& box) {
        if (box.type == be32Of("pitm"))
            items.primary = file.u8(box.start) == 0 ? file.u16(box.start + 4) : file.u32(box.start + 4);
        else if (box.type == be32Of("iinf"))
            readPictures(file, box, &items);
    });
    if (items.pictures.size() > mostPictures)
        return besideMore;
    tvkEachBox(file, meta.start + 4, meta.end, [&](const Box& box) {
        if (box.type == be32Of("iref"))
            removeParts(file, box, &items);
    });
    items.pictures.erase(items.primary);
    return !items.pictures.empty() ? besideMore : items.hasGainMap ? besideFiner : 0;
}

}  // namespace

uint32_t heifBeside(FileBytes& file)
{
    return tvkBesideInBoxes(file, "ftyp mdat idat free skip wide uuid sefd", [&](const Box& box) {
        if (box.type == be32Of("moov") || box.type == be32Of("mpvd"))
            return besideMore;
        return box.type == be32Of("meta") ? judgeItems(file, box) : tvkUnknownBox(box);
    });
}
