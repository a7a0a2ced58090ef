/*
 * Finds the small JPEG picture inside an EXIF block and decodes it as a preview of the main
 * picture. EXIFThumbGet checks the start of the block and walks the TIFF directories, first the
 * one below the main picture's directory and then the one that follows it. The places it reports
 * count from the start of the payload. ExifThumbLoad takes the thumbnail's bytes and decodes them
 * into memory before it starts the pipeline and hands over the rows. EXIFSetValue writes a number
 * in the byte order that the search reports.
 */
#include "jpegthumbnail.h"

#include <memory>

#include <jerror.h>

#include "../core/memory.h"
#include "jpeg.h"

namespace {

enum { tagOrientation = 274, tagThumbnail = 513, tagThumbnailLength = 514, tagExifDirectory = 34665 };
enum { typeShort = 3, typeLong = 4 };

const uint32_t headerBytes = 6;  // "Exif" and two zero bytes, before the TIFF structure
const uint32_t entryBytes = 12;
const int deepestDirectory = 8;  // real files have one below another, hostile ones thousands

// The TIFF structure. Places count from its start; callers stay inside of it.
struct Tiff {
    const unsigned char* data;
    uint32_t size;
    bool bigEndian;

    uint32_t word(uint32_t at) const
    {
        return bigEndian ? uint32_t(data[at] << 8 | data[at + 1]) : uint32_t(data[at + 1] << 8 | data[at]);
    }
    // Bytes 00 01 00 02 are 0x00010002 in big-endian order and 0x02000100 in little-endian order.
    uint32_t number(uint32_t at) const
    {
        return bigEndian ? word(at) << 16 | word(at + 2) : word(at + 2) << 16 | word(at);
    }
};

// Zero stands for absent here: findThumbnail stops at a directory place of 0 and passes over a
// thumbnail whose offset or length is 0.
struct Directory {
    EXIF_THUMB_INFO thumbnail = {};
    uint32_t exif = 0;  // the directory below this one
    uint32_t next = 0;
};

// The type must be 12 or less, the last index of the table. Data of up to 4 bytes sits in the
// entry itself, so value is then no place. Three numbers of type 5 take 24 bytes and must end
// within the structure; the sum has 64 bits and cannot wrap.
bool isInside(const Tiff& tiff, uint32_t type, uint32_t count, uint32_t value)
{
    static const unsigned char sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
    const uint64_t size = uint64_t(count) * sizes[type];
    return size <= 4 || value + size <= tiff.size;
}

// An entry holds its tag at 0, type at 2, count at 4 and value at 8. Those with a count other than
// 1 are ignored.
void readThumbnailEntry(const Tiff& tiff, uint32_t at, EXIF_THUMB_INFO* thumbnail)
{
    const uint32_t tag = tiff.word(at), type = tiff.word(at + 2), value = at + 8;
    if (tiff.number(at + 4) != 1)
        return;
    if (tag == tagThumbnail && type == typeLong) {
        thumbnail->Offset = tiff.number(value);
    } else if (tag == tagThumbnailLength && type == typeLong) {
        thumbnail->Length = tiff.number(value);
        // The field's position already counts from the payload, while Offset counts from the TIFF
        // structure until EXIFThumbGet shifts it.
        thumbnail->LengthField = value + headerBytes;
    } else if (tag == tagOrientation && type == typeShort) {
        // A short fills the first two bytes of the value field. Read as a 32-bit number, a
        // big-endian 6 would come out as 393216.
        thumbnail->Orientation = tiff.word(value);
        thumbnail->OrientationField = value + headerBytes;
    }
}

// False for a directory that is empty or runs out of the structure.
bool readDirectory(const Tiff& tiff, uint32_t start, Directory* directory)
{
    if (uint64_t(start) + 2 > tiff.size)
        return false;
    const uint32_t entries = tiff.word(start);
    if (entries == 0)
        return false;
    for (uint32_t i = 0; i < entries; ++i) {
        // In a directory at 8, the entry with i = 2 starts at 8 + 2 + 24 = 34.
        const uint64_t at = uint64_t(start) + 2 + i * entryBytes;
        if (at + entryBytes >= tiff.size)
            return false;
        const uint32_t entry = uint32_t(at), type = tiff.word(entry + 2), count = tiff.number(entry + 4);
        const uint32_t value = tiff.number(entry + 8);
        // This test comes before isInside, which uses the type as an index.
        if (type > 12 || count > INT32_MAX)
            continue;
        if (!isInside(tiff, type, count, value))
            break;
        // A directory below must lie further on than this one, so the walk cannot run in a circle.
        if (tiff.word(entry) == tagExifDirectory && value > start && value <= tiff.size)
            directory->exif = value;
        readThumbnailEntry(tiff, entry, &directory->thumbnail);
    }
    // Computed from the count and not from where the loop ended, so the link to the next directory
    // is found after a break too. Without room for it, next stays 0.
    const uint64_t end = uint64_t(start) + 2 + entries * entryBytes;
    if (end + 4 <= tiff.size)
        directory->next = tiff.number(uint32_t(end));
    return true;
}

// The directory's own thumbnail, else that of the directories below it.
bool findThumbnail(const Tiff& tiff, uint32_t start, EXIF_THUMB_INFO* found)
{
    for (int depth = 0; start && depth < deepestDirectory; ++depth) {
        Directory directory;
        if (!readDirectory(tiff, start, &directory))
            return false;
        const EXIF_THUMB_INFO& thumbnail = directory.thumbnail;
        if (thumbnail.Offset && thumbnail.Length) {
            *found = thumbnail;
            // The first directory with both an offset and a length settles the search. The result
            // can be false although *found is filled, which is why EXIFThumbGet clears its facts
            // on failure.
            return uint64_t(thumbnail.Offset) + thumbnail.Length <= tiff.size;
        }
        start = directory.exif;
    }
    return false;
}

bool isTooSmall(const jpeg_decompress_struct& thumbnail, const TVK_LOAD_PARAMS& params)
{
    return params.Flags & tvkLoadCoveringPreview && params.WantedWidth > 0 && params.WantedHeight > 0 &&
           int(thumbnail.image_width) < params.WantedWidth &&
           int(thumbnail.image_height) < params.WantedHeight;
}

// The pixels come from tvkPixelsAllock and have to go back through tvkPixelsFree.
struct PixelsDeleter {
    void operator()(unsigned char* pixels) const { tvkPixelsFree(pixels); }
};

short deliver(const unsigned char* pixels, const _ld_info& info, _ld_fileio* context)
{
    for (int y = 0; y < info.Height; ++y) {
        memcpy(info.Buffer, pixels + size_t(y) * info.BytesPerPlane, size_t(info.BytesPerPlane));
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

}  // namespace

int EXIFThumbGet(const unsigned char* payload, int length, EXIF_THUMB_INFO* facts)
{
    *facts = {};
    // The 14 bytes are the 6 before the structure and the 8 of the TIFF header, so the reads at 2
    // and 4 below stay inside.
    if (length < int(headerBytes) + 8 || payload[6] != payload[7] || (payload[6] != 'I' && payload[6] != 'M'))
        return 0;
    const Tiff tiff = {payload + headerBytes, uint32_t(length) - headerBytes, payload[6] == 'M'};
    Directory first;
    if (tiff.word(2) != 42 || !readDirectory(tiff, tiff.number(4), &first))
        return 0;
    // The first directory describes the main picture: a thumbnail there is none.
    if (!findThumbnail(tiff, first.exif, facts) && !findThumbnail(tiff, first.next, facts)) {
        *facts = {};
        return 0;
    }
    facts->Offset += headerBytes;
    facts->BigEndian = tiff.bigEndian;
    return 1;
}

// Without a thumbnail both results are 0, since EXIFThumbGet leaves cleared facts.
int EXIFThumbSearch(const unsigned char* payload, int length, uint32_t* offset, uint32_t* thumbnailLength)
{
    EXIF_THUMB_INFO facts;
    const int found = EXIFThumbGet(payload, length, &facts);
    *offset = facts.Offset;
    *thumbnailLength = facts.Length;
    return found;
}

// At most 4 bytes, or the shift would reach the width of the value. With two bytes, 0x0102 is
// stored as 01 02 in big-endian order and as 02 01 otherwise.
void EXIFSetValue(unsigned char* place, uint32_t value, bool bigEndian, int bytes)
{
    for (int i = 0; i < bytes; ++i)
        place[i] = (unsigned char)(value >> 8 * (bigEndian ? bytes - 1 - i : i));
}

short ExifThumbLoad(const unsigned char* thumbnail, uint32_t length, const jpeg_decompress_struct& main,
                    _ld_fileio* context)
{
    JpegDecoder decoder;
    jpeg_decompress_struct& jpeg = decoder.jpeg;
    const bool started = decoder.run([&] {
        jpeg_mem_src(&jpeg, thumbnail, length);
        jpeg_read_header(&jpeg, TRUE);
        tvkSetJpegSpeed(&jpeg, context->Params);
        jpeg_start_decompress(&jpeg);
    });
    if (!started)
        return decoder.error() == JERR_SOF_UNSUPPORTED ? tvkCorrupt : tvkNotRecognised;
    _ld_info info;
    if (!tvkDescribeJpeg(jpeg, main, &info))
        return tvkNotRecognised;
    if (isTooSmall(jpeg, context->Params))
        return tvkNoMemory;

    // Decoded whole before the pipeline starts: the main picture can still take the place of a damaged one.
    const size_t rowBytes = size_t(info.BytesPerPlane);
    const std::unique_ptr<unsigned char, PixelsDeleter> pixels(
        tvkPixelsAllock(int64_t(rowBytes) * info.Height));
    if (!pixels)
        return tvkNoMemory;
    if (!decoder.readRows(pixels.get(), rowBytes, info.Height))
        return tvkCorrupt;

    context->PictureFlags = tvkPicturePreview;
    if (context->Params.UseEmbeddedThumbnail == 2) {
        context->Params.WantedWidth = info.Width;
        context->Params.WantedHeight = info.Height;
    }
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    const short result = deliver(pixels.get(), info, context);
    // Needed after a stop as well, because the pipeline has been started by now; the returns
    // further up come before that or from its failed start.
    ExitReadBlock(context, 0, 0, nullptr);
    return result;
}
