/*
 * Recodes a picture in memory and puts the result back among the metadata of its file. The main
 * picture and the EXIF thumbnail take the same path: jpegRecode encodes the bare picture anew,
 * reads the result as sections and merges them with the old metadata. A thumbnail is then written
 * back into its EXIF block, in place if it fits, otherwise at the end. The functions that store a
 * thumbnail work on copies where they may fail, so a refused change leaves the block as it was.
 */
#include "libtvk/edit/jpegrecode.h"

#include "libtvk/core/exif/room.h"
#include "libtvk/formats/jpeg/thumbnail.h"

namespace {

// Returns a JPEG file without the source's metadata; empty on failure.
std::string recoded(const std::string& picture, const JpegRecoding& recoding)
{
    JpegDecoder decoder;
    JpegEncoder encoder;
    char* data = nullptr;
    size_t size = 0;
    FILE* const file = open_memstream(&data, &size);
    if (!file)
        return {};
    encoder.open(file);
    const bool isCoded =
        decoder.readHeader(picture.data(), picture.size()) && jpegMoveBlocks(&decoder, &encoder, recoding);
    // The stream must be closed before data and size are used, since only then are they final. The
    // buffer has to be freed even if coding failed.
    const bool isClosed = !fclose(file);
    const std::unique_ptr<char, decltype(&free)> owner(data, free);
    return isCoded && isClosed && data ? std::string(data, size) : std::string();
}

void swapResolution(JPEG_SECTION* jfif)
{
    // Offsets of the two densities in a JFIF header, two bytes each. A shorter header is left
    // alone.
    const int horizontal = 8, vertical = 10;
    char* const data = jfif->payload.data();
    if (jfif->payload.size() >= vertical + 2)
        std::swap_ranges(data + horizontal, data + vertical, data + vertical);
}

// Stores the grown thumbnail at the end of the EXIF block. Unlike jpegSetThumbnail, this keeps the
// thumbnail's directory, in which cameras store additional tags.
bool enlargeThumbnail(JPEG_SECTION* exif, const std::string& thumbnail)
{
    JPEG_SECTION changed = *exif;
    _tvk_metadatentry entry = changed.exif();
    const ExifBlock old(&entry);
    // Remembered as an index, because the block is rebuilt below and pointers into the old one no
    // longer apply.
    const size_t directory = size_t(old.thumbnail() - old.directories().data());
    ExifRoom room(old);
    old.setNumber(*old.find(*old.thumbnail(), ExifThumbnailLength), 0);
    room.close(&entry);

    const ExifBlock block(&entry);
    // The thumbnail starts at an even offset: a block of 1001 bytes gets one byte of padding, and
    // the offset becomes 1002.
    const uint32_t padding = block.size() % 2;
    const auto set = [&](ExifTag tag, size_t value) {
        const ExifField* const field = block.find(block.directories()[directory], tag);
        return field && block.setNumber(*field, uint32_t(value));
    };
    if (directory >= block.directories().size() || !set(ExifThumbnailOffset, block.size() + padding) ||
        !set(ExifThumbnailLength, thumbnail.size()))
        return false;
    changed.payload.resize(size_t(entry.Size));
    changed.payload.append(padding, '\0').append(thumbnail);
    // The enlarged block must still fit into one JPEG segment; until this is known, only the copy
    // has changed.
    if (changed.payload.size() > JPEG_SECTION::largest)
        return false;
    *exif = std::move(changed);
    return true;
}

}  // namespace

bool jpegRecode(JPEG_SECTIONS* jpeg, const JpegRecoding& recoding)
{
    JPEG_SECTIONS coded;
    // A failed recoding ends here, before the caller's sections are touched.
    if (coded.read(recoded(jpeg->picture(), recoding)))
        return false;

    jpeg->gatherLateMetadata();
    // Metadata come from the source alone, and tables and frame from the new picture alone; mixing
    // them would leave tables that do not match the image data.
    coded.remove(std::mem_fn(&JPEG_SECTION::isMetadata));
    jpeg->remove(std::not_fn(&JPEG_SECTION::isMetadata));
    for (JPEG_SECTION& section : jpeg->sections)
        if (section.isJfif() && swapsSides(recoding.move))
            swapResolution(&section);
    jpeg->sections.insert(jpeg->sections.end(), coded.sections.begin(), coded.sections.end());
    jpeg->imageData = std::move(coded.imageData);
    return true;
}

bool jpegMoveThumbnail(JPEG_SECTION* exif, JpegMove move)
{
    const _tvk_metadatentry entry = exif->exif();
    EXIF_THUMB_INFO facts;
    // No thumbnail means nothing to move, which counts as success.
    if (!EXIFThumbGet(entry.Data, entry.Size, &facts))
        return true;
    JPEG_SECTIONS thumbnail;
    if (thumbnail.read(std::string_view(exif->payload).substr(facts.Offset, facts.Length)) ||
        !jpegRecode(&thumbnail, {move, true}))
        return false;
    const std::string moved = thumbnail.picture();
    if (moved.size() > facts.Length)
        return enlargeThumbnail(exif, moved);
    // A picture that is no larger overwrites the old one from its start. The block keeps its size,
    // so no offset in it has to change.
    exif->payload.replace(facts.Offset, moved.size(), moved);
    return true;
}

bool jpegSetThumbnail(JPEG_SECTION* exif, std::string_view thumbnail)
{
    const _tvk_metadatentry old = exif->exif();
    _tvk_metadatentry* list = tvkDuplicateMetadata(&old);
    if (!list)
        return false;
    EXIFRebuildThumbnail(&list, thumbnail.data(), int(thumbnail.size()));
    // If the old block is too damaged to be recognised, a new one was added in front of it.
    const bool isRebuilt = !list->Next;
    const JPEG_SECTION rebuilt = {MarkerExif, {list->Data, list->Data + list->Size}};
    uint32_t offset, length;
    // The rebuilt block is accepted only if the thumbnail found in it equals the given one in
    // length and content.
    const bool isThere = EXIFThumbSearch(list->Data, list->Size, &offset, &length) &&
                         !rebuilt.payload.compare(offset, length, thumbnail);
    tvkFreeMetadata(&list);
    if (isRebuilt && isThere)
        *exif = rebuilt;
    return isRebuilt && isThere;
}
