// The JPEG thumbnail of an EXIF block.
#include <algorithm>
#include <utility>

#include "libtvk/core/exif/jpegframe.h"
#include "libtvk/core/exif/walk.h"

namespace {

const size_t mostInJpeg = 65533;  // bytes that one marker of a JPEG file holds
const int thumbnailEntries = 6;

// Serves a list without an EXIF block. The one Orientation entry gives the new block a first
// directory, which addThumbnail needs for its link.
_tvk_metadatentry* smallestBlock()
{
    _tvk_exifentry upright = {ExifOrientation, ExifShort, tvkExifIfd0, 1, {1}, 0, nullptr};
    const _tvk_exiftable table = {false, 1, &upright};
    return ExifBuild(&table);
}

// The thumbnail follows it.
std::vector<unsigned char> thumbnailDirectory(ExifOrder order, uint32_t place, uint32_t size)
{
    // Two bytes of count, six entries of 12 bytes and a 4-byte next-directory offset come before
    // the two resolutions of 8 bytes each. With place 100, the resolutions start at 178 and the
    // JPEG data at 194, so the directory takes 94 bytes.
    const uint32_t resolutions = place + 2 + 12 * thumbnailEntries + 4, end = resolutions + 16;
    const struct {
        ExifTag tag;
        ExifType type;
        uint32_t value;
    } entries[thumbnailEntries] = {{ExifCompression, ExifShort, 6},  // JPEG
                                   {ExifXResolution, ExifRational, resolutions},
                                   {ExifYResolution, ExifRational, resolutions + 8},
                                   {ExifResolutionUnit, ExifShort, 2},  // inches
                                   {ExifThumbnailOffset, ExifLong, end},
                                   {ExifThumbnailLength, ExifLong, size}};

    std::vector<unsigned char> directory(end - place);
    unsigned char* to = directory.data();
    order.put(to, 2, thumbnailEntries);
    to += 2;
    for (const auto& entry : entries) {
        order.put(to, 2, entry.tag);
        order.put(to + 2, 2, entry.type);
        order.put(to + 4, 4, 1);
        // A SHORT fills the first two of the four value bytes in either byte order. Written as
        // four bytes in a big-endian block, it would land in the last two and read back as 0.
        order.put(to + 8, entry.type == ExifShort ? 2 : 4, entry.value);
        to += 12;
    }
    // The step of 4 passes over the next-directory offset. It keeps the zero from the vector,
    // which ends the chain. The loop then writes 72/1 twice.
    for (to += 4; to < directory.data() + directory.size(); to += 8) {
        order.put(to, 4, 72);
        order.put(to + 4, 4, 1);
    }
    return directory;
}

// Work happens on a copy so that a failure halfway leaves the caller's block as it was. The result
// is null if either step fails.
_tvk_metadatentry* copyOf(const _tvk_metadatentry* entry)
{
    _tvk_metadatentry* copy = nullptr;
    if (tvkMetadataGet(&copy, tvkMetaExif, true) && !tvkMetadataSet(copy, entry->Data, entry->Size))
        tvkFreeMetadata(&copy);
    return copy;
}

// addThumbnail compares this count before and after. Exactly six more are expected; a larger
// difference means that a formerly cut-off value now reaches into the appended bytes. Only the
// stored fields are read, so it still works for a block whose entry has received new data.
int wholeValues(const ExifBlock& block)
{
    return int(std::count_if(block.fields().begin(), block.fields().end(),
                             [](const ExifField& field) { return field.whole; }));
}

// False when it does not fit, or would make damage worse.
bool addThumbnail(_tvk_metadatentry* entry, const unsigned char* jpeg, int size)
{
    const ExifBlock block(entry);
    // Without room for a next-directory offset, writing the link would overwrite a value that
    // starts there.
    if (size_t(size) > mostInJpeg || block.directories().empty() || !block.hasNext(block.directories()[0]))
        return false;
    // Keeps the new directory at an even position: a block of 101 bytes gets one byte of padding,
    // and place becomes 102.
    const uint32_t padding = block.size() % 2, place = block.size() + padding;
    // This writes straight into the data of entry, so it must come before those bytes are copied
    // into built. It also means that entry is changed even when a later check fails.
    block.order().put(block.at(block.directories()[0].end()), 4, place);

    const std::vector<unsigned char> directory = thumbnailDirectory(block.order(), place, size);
    // The copy starts with the signature, while place counts from the TIFF structure behind it.
    // Appending at the end therefore puts the directory exactly at place.
    std::vector<unsigned char> built(entry->Data, entry->Data + entry->Size);
    built.resize(built.size() + padding);
    built.insert(built.end(), directory.begin(), directory.end());
    built.insert(built.end(), jpeg, jpeg + size);
    if (built.size() > mostInJpeg || !tvkMetadataSet(entry, built.data(), int(built.size())))
        return false;
    // An offset that pointed past the end may now point into the thumbnail.
    return wholeValues(ExifBlock(entry)) == wholeValues(block) + thumbnailEntries;
}

}  // namespace

int EXIFGetThumbSize(const _tvk_metadatentry* list, int* width, int* height)
{
    if (!(list = firstExif(list)))
        return 0;
    const ExifBlock block(list);
    const ExifDirectory* const directory = block.thumbnail();
    if (!directory)
        return 0;
    // Neither result of find can be null here, since thumbnail() returns only a directory where
    // both fields are complete and their range lies in the block.
    const uint32_t place = uint32_t(block.number(*block.find(*directory, ExifThumbnailOffset)));
    const uint32_t size = uint32_t(block.number(*block.find(*directory, ExifThumbnailLength)));
    return JpegFrameSize(block.at(place), size, width, height);
}

void EXIFRebuildThumbnail(_tvk_metadatentry** list, const void* jpeg, int size)
{
    if (size <= 0)
        return;
    _tvk_metadatentry* const present = firstExif(*list);
    _tvk_metadatentry* changed = present ? copyOf(present) : smallestBlock();
    if (!changed)
        return;
    EXIFRemoveThumbnail(changed, 0);
    const bool fits = addThumbnail(changed, static_cast<const unsigned char*>(jpeg), size);
    // The list takes over the new node, so this path must return before the release below.
    if (fits && !present) {
        changed->Next = *list;
        *list = changed;
        return;
    }
    if (fits) {
        // Swapping only the contents keeps the node and its Next in the list. The release below
        // then takes the old data, or the unused copy if the thumbnail did not fit.
        std::swap(present->Data, changed->Data);
        std::swap(present->Size, changed->Size);
    }
    tvkFreeMetadata(&changed);
}
