// What HEIF and AVIF files hold beside their picture: further pictures, and the films of telephones and
// cameras.
#include <set>

#include "libtvk/formats-outside/heif/heif.h"
#include "libtvk/formats-outside/heif/items.h"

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
    heifEachItem(file, list, [&](const HeifItem& item) {
        if (item.type == be32Of("tmap"))
            items->hasGainMap = true;
        else if (item.version >= 2 && !item.isHidden && items->pictures.size() <= mostPictures &&
                 tvkIsListed(item.type, pictureTypes))
            items->pictures.insert(item.id);
    });
}

// Thumbnails and auxiliary pictures refer to the one that they belong to, and a picture refers to its tiles.
void removeParts(FileBytes& file, const Box& references, Items* items)
{
    heifEachReference(file, references, [&](const HeifReference& reference) {
        if (tvkIsListed(reference.type, "thmb auxl"))
            items->pictures.erase(reference.from);
        if (reference.type == be32Of("dimg"))
            for (const uint32_t tile : reference.to)
                items->pictures.erase(tile);
    });
}

// What was never written reaches to the last item. Metadata may end in padding, but don't begin with it.
uint32_t judgeEnd(FileBytes& file, const Box& places, const Box& list)
{
    const int64_t longestHeader = 1024;
    uint32_t last = 0;
    int64_t start = 0, end = 0, written = 0;
    heifEachPlace(file, places, [&](uint32_t id, int64_t from, int64_t to) {
        if (to > end)
            last = id, start = from, end = to;
    });
    heifEachItem(file, list, [&](const HeifItem& item) {
        if (item.id == last && tvkIsListed(item.type, "hvc1 av01 avc1 vvc1 jpeg j2k1"))
            written = end;
        else if (item.id == last && item.type != be32Of("unci"))  // black pixels are zeros there
            written = std::min(start + longestHeader, end);
    });
    return tvkUnwrittenEnd(file, written);
}

uint32_t judgeItems(FileBytes& file, const Box& meta)
{
    Items items;
    Box places, list;
    tvkEachBox(file, meta.start + 4, meta.end, [&](const Box& box) {
        if (box.type == be32Of("pitm"))
            items.primary = heifPrimary(file, box);
        else if (box.type == be32Of("iloc"))
            places = box;
        else if (box.type == be32Of("iinf"))
            readPictures(file, list = box, &items);
    });
    if (items.pictures.size() > mostPictures)
        return besideMore;
    tvkEachBox(file, meta.start + 4, meta.end, [&](const Box& box) {
        if (box.type == be32Of("iref"))
            removeParts(file, box, &items);
    });
    items.pictures.erase(items.primary);
    return judgeEnd(file, places, list) | (!items.pictures.empty() ? besideMore
                                           : items.hasGainMap      ? besideFiner
                                                                   : 0);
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
