// Gallery files of office programs: one record per item, with a BMP file as its thumbnail. In newer files
// everything after the BMP headers is compressed with zlib.
#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-special/containers/documentrow.h"
#include "libtvk/formats-special/containers/picturelist.h"
#include "libtvk/formats-special/shared/pictures.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

const char description[] = "Star Office Gallery";
// A BMP has 14 bytes of file header and 40 of picture header, with the compression field at 30.
// Packed thumbnails insert 12 more bytes: the packed size, the unpacked size and the original
// compression.
const size_t bitmapInRecord = 11, headersSize = 54, compressionAt = 30, packingSize = 12;

// Without a BMP at this place everything stays zero, so that LoadSdg() skips nothing.
struct Thumbnail {
    Thumbnail(const uint8_t* data, size_t available)
    {
        const uint32_t zlibCompression = 0x01004453;
        ByteReader in(data, available);
        if (!in.accept("BM"))
            return;
        size = in.le32();
        width = in.at(18).le32();
        // A negative height marks rows stored from the top down. Widening first keeps the absolute
        // value of -2147483648 representable.
        height = std::abs(int64_t(int32_t(in.le32())));
        isPacked = in.at(compressionAt).le32() == zlibCompression;
        if (isPacked) {
            size = headersSize + packingSize + in.at(headersSize).le32();
            unpackedSize = in.le32();
        }
    }

    size_t size = 0;  // in the file
    bool isPacked = false;
    int64_t width = 0, height = 0, unpackedSize = 0;
};

// Rebuilds an ordinary BMP file in memory and has that read.
short readPacked(ByteReader& in, const Thumbnail& thumbnail, _ld_fileio* context)
{
    const int64_t largestSide = 32000, bestPacking = 1100, paletteSize = 1024;
    const uint8_t* const headers = in.take(headersSize + packingSize);
    if (!headers || thumbnail.width > largestSide || thumbnail.height > largestSide)
        return tvkNotRecognised;
    // A full palette, 4 bytes per pixel and up to 4 of padding per row: 100 by 50 pixels give 1024
    // + 404 * 50 = 21224.
    const int64_t mostNeeded = paletteSize + (4 * thumbnail.width + 4) * thumbnail.height;
    // Deflate expands by little more than 1030 to 1, so the third limit keeps a short file from
    // claiming a large block.
    const size_t size =
        headersSize +
        size_t(std::min({thumbnail.unpackedSize, mostNeeded, bestPacking * int64_t(in.left())}));
    const PixelBlock block(tvkPixelsAllock(int64_t(size)));
    if (!block)
        return tvkNoMemory;
    ByteSink bitmap(block.get(), size);
    bitmap.put(headers, headersSize);
    // Puts the original compression back in place of the zlib marker. This has to follow the
    // copying of the headers, which would overwrite it.
    memcpy(block.get() + compressionAt, headers + headersSize + 8, 4);
    const bool whole = bitmap.inflate(in);
    return unlessCut(readEmbedded(bitmap.data(), bitmap.used(), context, Codec::Bmp, description), !whole);
}

short LoadSdg(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    size_t count = 0, wantedAt = 0;
    while (const std::optional<PicturePlace> record = findPicture(file, {{"SGA3", Codec::Bmp}})) {
        file.at(size_t(record->offset) + bitmapInRecord);
        if (count++ == wantedPicture(context))
            wantedAt = file.position();
        // Steps over the thumbnail, so that a chance "SGA3" among its pixels is not counted as a
        // record. All records are visited, because the total is reported too.
        file.skip(Thumbnail(file.data(), file.left()).size);
    }
    // Zero can stand for "not found", as a thumbnail begins at least 11 bytes into the file.
    if (wantedAt == 0)
        return tvkNotRecognised;
    context->NumberOfImages = int(count);
    file.seek(wantedAt);
    const Thumbnail thumbnail(file.data(), file.left());
    return thumbnail.isPacked ? readPacked(file, thumbnail, context)
                              : readEmbedded(stream, context, Codec::Bmp, int64_t(wantedAt), description);
}

}  // namespace

extern const FormatRows galleryFormats = {
    documentRow("sdg", description, "sdg").signature("SGA3").reads(LoadSdg).byContent(),
};
