// What JPEG files hold beside their picture. Only what is known by name keeps the source: makers of cameras
// put large blocks of their own into the segments, and photographs that were rescued from a disk end with
// rubbish.
#include "libtvk/core/beside/beside.h"
#include "libtvk/formats/jpeg/jpeg.h"

using namespace std::string_view_literals;

namespace {

struct KnownSegment {
    int marker;
    int offset;
    std::string_view bytes;
};

// Temperatures as the makers of cameras store them, and comments.
const KnownSegment worthKeeping[] = {
    {JPEG_APP0 + 1, 0, "FLIR\0"sv},           {JPEG_APP0 + 2, 4, "IJPEG\0"sv},
    {JPEG_APP0 + 4, 0, "\xAA\x55\x12\x06"sv}, {JPEG_APP0 + 4, 32, "\xAA\x55\x38\0"sv},
    {JPEG_APP0 + 10, 0, "UNICODE\0"sv},
};

// Telephones store what an effect was made from as texts in XMP: the untouched picture or the other eye's,
// a sound, distances.
uint32_t besideInXmp(FileBytes& file, int64_t start, int size)
{
    const std::pair<std::string_view, uint32_t> known[] = {
        {"GImage:Data", besideMore}, {"GAudio:Data", besideMore}, {"GDepth:Data", besideFiner}};
    uint32_t found = 0;
    for (const auto& [name, answer] : known) {
        const int64_t at = file.find(name, start, size), value = at + int64_t(name.size());
        if (at >= 0 && !file.has(value, "=\"\"") && !file.has(value, "></"))
            found |= answer;
    }
    return found;
}

// The segments before the image data.
struct Header {
    uint32_t found = 0;
    int64_t index = 0;  // of the pictures in the file, or 0
    uint32_t size = 0;  // height and width
    bool hasCaptions = false;
};

bool isFrame(int marker)
{
    const int first = 0xC0, last = 0xC2;
    return marker >= first && marker <= last;
}

// Calls visit(marker, start, size) for each segment of the JPEG at this offset, until it returns false.
template <class Visit>
void eachSegment(FileBytes& file, int64_t at, const Visit& visit)
{
    const int mostSteps = 1 << 20;  // padding may be of any length
    at += 2;
    for (int step = 0; step < mostSteps && file.u8(at) == 0xFF; ++step) {
        const int marker = file.u8(at + 1), size = file.u16(at + 2) - 2;
        if (marker == 0xFF)  // padding
            ++at;
        else if (size < 0 || marker == JPEG_EOI || marker == 0xDA || !visit(marker, at + 4, size))
            return;
        else
            at += size + 4;
    }
}

Header readHeader(FileBytes& file)
{
    const int64_t soundsName = 80;
    Header header;
    eachSegment(file, 0, [&](int marker, int64_t start, int size) {
        for (const KnownSegment& known : worthKeeping)
            if (marker == known.marker && file.has(start + known.offset, known.bytes))
                header.found |= besideMore;
        if (marker == MarkerIcc && file.has(start, "FPXR") &&
            tvkBeginsForeign(file, start, std::min<int64_t>(size, soundsName), tvkForeignFilm))
            header.found |= besideMore;
        if (marker == MarkerExif && file.has(start, "http://ns.adobe.com/x"))
            header.found |= besideInXmp(file, start, size);
        if (marker == MarkerIcc && file.has(start, "MPF\0"sv))
            header.index = start + 4;
        if (marker == MarkerIptc && file.find("8BIM\4\4", start, size) >= 0)
            header.hasCaptions = true;
        if (isFrame(marker))
            header.size = file.u32(start + 1);
        return true;
    });
    return header;
}

// The further pictures that an index lists: smaller copies, gain maps, or views that the camera took as well.
// Moves `end` behind the last of them.
uint32_t indexedPictures(FileBytes& file, int64_t index, int64_t* end)
{
    const uint32_t entries = 0xB002, entrySize = 16, mostPictures = 100;
    const uint32_t smallerCopy = 1, view = 2;
    const int fieldSize = 12;
    uint32_t found = 0;
    file.useLittleEndian(file.has(index, "II"));
    const int64_t directory = index + file.u32(index + 4);
    int64_t field = directory + 2;
    const int64_t fieldsEnd = field + fieldSize * file.u16(directory);
    while (field < fieldsEnd && file.u16(field) != entries)
        field += fieldSize;
    const uint32_t count = field < fieldsEnd ? std::min(file.u32(field + 4) / entrySize, mostPictures) : 0;
    for (uint32_t k = 1; k < count; ++k) {
        const int64_t entry = index + file.u32(field + 8) + entrySize * k;
        const uint32_t kind = file.u32(entry) >> 16 & 0xFF;
        const int64_t pictureEnd = index + file.u32(entry + 8) + file.u32(entry + 4);
        found |= kind == view ? besideMore : kind == smallerCopy ? 0 : besideFiner;
        *end = std::max(*end, std::min(pictureEnd, file.size()));
    }
    file.useLittleEndian(false);
    return found;
}

// Programs of news agencies write captions behind the picture, some in addition to those in the segments.
bool endsWithCaptions(FileBytes& file)
{
    const uint32_t fotoStation = 0xA1B2C3D4, captions = 1;
    if (file.has(file.size() - 12, "AXS!") || file.has(file.size() - 12, "AXS*"))
        return true;
    for (int64_t end = file.size(); file.u32(end - 4) == fotoStation;) {
        const int64_t size = file.u32(end - 8);
        if (file.u16(end - 10) == captions)
            return true;
        if (size < 10)
            break;
        end -= size;
    }
    return false;
}

// A Motion-JPEG stream continues with its next frame, which has the same size. So may a gain map, but that
// identifies itself with a metadata segment.
bool isNextFrame(FileBytes& file, int64_t at, uint32_t size)
{
    bool isNext = false;
    eachSegment(file, at, [&](int marker, int64_t start, int) {
        isNext = isFrame(marker) && file.u32(start + 1) == size;
        return !isFrame(marker) && !file.has(start, "MPF\0"sv) && !file.has(start, "http:") &&
               !file.has(start, "urn:");
    });
    return isNext;
}

}  // namespace

uint32_t jpegBeside(FileBytes& file)
{
    const int64_t searched = 1 << 18, longestSignature = 16;
    const Header header = readHeader(file);
    int64_t end = file.readerStop();
    uint32_t found = header.found;
    if (header.index)
        found |= indexedPictures(file, header.index, &end);
    // Farther behind, a document is what the disk held before.
    if (tvkBeginsForeign(file, end, longestSignature, tvkForeignDocument | tvkForeignArchive))
        return besideMore;
    end = tvkSkipPadding(file, end);
    if (found & besideMore || end >= file.size())
        return found;
    if (tvkBeginsForeign(file, end, searched, tvkForeignFilm) || tvkEndsWithArchive(file) ||
        (!header.hasCaptions && endsWithCaptions(file)))
        return besideMore;
    const int64_t picture = file.find("\xFF\xD8\xFF", end, searched);
    if (picture >= 0)
        return isNextFrame(file, picture, header.size) ? besideMore : besideFiner;
    return found | tvkUnknownRest(file, end);
}
