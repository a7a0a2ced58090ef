// Takes whole parts out of an EXIF block, in place.
#include <algorithm>
#include <cstring>
#include <functional>
#include <utility>

#include "libtvk/core/exif/room.h"

namespace {

int partOf(int tag)
{
    switch (tag) {
        case ExifCaption:
            return ExifPartCaption;
        case ExifThumbnailOffset:
        case ExifThumbnailLength:
            return ExifPartThumbnail;
        case ExifGpsDirectory:
            return ExifPartGps;
        case ExifInteropDirectory:
            return ExifPartInterop;
        case ExifMakerNote:
            return ExifPartMakerNote;
        case ExifTransferFunction:
        case ExifWhitePoint:
        case ExifPrimaries:
        case ExifIccProfile:
        case ExifGamma:
            return ExifPartColourSpace;
        case ExifXmp:
            return ExifPartXmp;
        case ExifIptc:
        case ExifImageResources:
            return ExifPartIptc;
        default:
            return 0;
    }
}

// Shortens the directories in place, using the positions that the block recorded before the
// change. Entries only move towards the start of their own directory, so the recorded places of
// the other directories stay valid.
class Remover {
public:
    using Test = std::function<bool(const ExifField&)>;
    Remover(const ExifBlock& block, bool removesThumbnail, Test isUnwanted)
        : m_block(block), m_removesThumbnail(removesThumbnail), m_isUnwanted(std::move(isUnwanted))
    {
    }

    void run()
    {
        // In reverse order: a directory that becomes empty is removed, and then so is the entry that points
        // to it. One that was empty before stays.
        for (size_t i = m_block.directories().size(); i-- > 0;) {
            const ExifDirectory& directory = m_block.directories()[i];
            // The directories after the first describe thumbnails, so they are removed as a whole.
            const bool isForThumbnail = directory.group == ExifReduced && m_removesThumbnail;
            // A thumbnail's directory needs no shortening: once the link to it is cut, nothing
            // refers to it and ExifRoom clears it.
            if (isForThumbnail || (!shorten(directory) && directory.count))
                m_gone.push_back(directory.place);
        }
    }

private:
    bool isGone(uint32_t link) const
    {
        // The link is the position of a four-byte offset; the offset itself is compared with the
        // removed directories.
        const uint32_t place = m_block.order().get(m_block.at(link), 4);
        return std::find(m_gone.begin(), m_gone.end(), place) != m_gone.end();
    }

    // Returns the number of entries left.
    uint32_t shorten(const ExifDirectory& directory)
    {
        // Stays 0, which ends the chain, when the next directory was removed or the block recorded
        // no link there.
        uint32_t next = 0;
        const std::vector<uint32_t>& links = m_block.links();
        const bool leadsOn = std::find(links.begin(), links.end(), directory.end()) != links.end();
        if (leadsOn && !isGone(directory.end()))
            next = m_block.order().get(m_block.at(directory.end()), 4);

        uint32_t left = 0;
        for (size_t i = directory.first; i < directory.first + directory.count; ++i) {
            const ExifField& field = m_block.fields()[i];
            // An entry that leads to a removed directory must go with it, or its offset would
            // point to cleared bytes.
            if (m_isUnwanted(field) || (field.pointedGroup() && isGone(field.entry + 8)))
                continue;
            // left never exceeds the index of the entry being read, so no unread entry is
            // overwritten. With the second of three entries removed, the third moves from place +
            // 26 to place + 14.
            memmove(m_block.at(directory.place + 2 + 12 * left++), m_block.at(field.entry), 12);
        }
        // The next offset must follow the last entry directly. If nothing was removed and no link
        // was recorded, those four bytes may lie outside the block, so they are not touched.
        if (left < directory.count || leadsOn)
            m_block.order().put(m_block.at(directory.place + 2 + 12 * left), 4, next);
        m_block.order().put(m_block.at(directory.place), 2, left);
        return left;
    }

    const ExifBlock& m_block;
    const bool m_removesThumbnail;
    const Test m_isUnwanted;
    std::vector<uint32_t> m_gone;
};

void remove(_tvk_metadatentry* entry, int parts)
{
    const ExifBlock block(entry);
    // The room must be made before the entries go, while everything they refer to can still be
    // found.
    ExifRoom room(block);
    Remover(block, parts & ExifPartThumbnail, [=](const ExifField& field) {
        return (partOf(field.tag) & parts) != 0;
    }).run();
    room.close(entry);
}

// Returns false if there is none.
bool removeLargestField(_tvk_metadatentry* entry)
{
    const ExifBlock block(entry);
    const auto largest =
        std::max_element(block.fields().begin(), block.fields().end(),
                         [](const ExifField& a, const ExifField& b) { return a.size < b.size; });
    // A value of up to four bytes sits in the entry itself, so there is no data to win back.
    if (largest == block.fields().end() || largest->size <= 4)
        return false;
    ExifRoom room(block);
    // Compares positions, not tags, so that only this one field goes.
    Remover(block, false, [&](const ExifField& field) { return field.entry == largest->entry; }).run();
    room.close(entry);
    return true;
}

}  // namespace

void EXIFRemove(_tvk_metadatentry* list, int parts)
{
    for (; (list = firstExif(list)); list = list->Next)
        remove(list, parts);
}

void EXIFRemoveThumbnail(_tvk_metadatentry* entry, int mode)
{
    if ((entry = firstExif(entry)))
        remove(entry, mode ? ExifPartThumbnail | ExifPartInterop | ExifPartMakerNote : ExifPartThumbnail);
}

bool EXIFShorten(_tvk_metadatentry* entry, int size)
{
    if (entry->Size > size)
        EXIFRemoveThumbnail(entry, 0);
    if (entry->Size > size)
        exifCutRest(entry);
    // Noted before fields are dropped, so the answer is false even if the entry then fits.
    const bool isWhole = entry->Size <= size;
    const int mostRemoved = 8;  // a block that is still too large is no camera's
    for (int i = 0; i < mostRemoved && entry->Size > size && removeLargestField(entry); ++i) {
    }
    return isWhole;
}

void EXIFSetColourSpace(_tvk_metadatentry* list, bool isSrgb)
{
    const int srgb = 1, uncalibrated = 0xFFFF;
    const int interopIndex = 1;  // "R98" stands for sRGB, "R03" for the wider space of cameras
    for (; (list = firstExif(list)); list = list->Next) {
        const ExifBlock block(list);
        if (const ExifField* const space = block.find(tvkExifPhoto, ExifColourSpace))
            block.setNumber(*space, isSrgb ? srgb : uncalibrated);
        const ExifField* const index = block.find(ExifInterop, interopIndex);
        // Three bytes replace three, so the size of the field stays as it was.
        if (isSrgb && index && block.text(*index) == "R03")
            memcpy(block.at(index->data), "R98", 3);
        // For another colour space the interoperability data goes as well, so no index is left
        // that contradicts the new value.
        remove(list, isSrgb ? ExifPartColourSpace : ExifPartColourSpace | ExifPartInterop);
    }
}
