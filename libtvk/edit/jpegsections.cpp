#include "libtvk/edit/jpegsections.h"

#include "libtvk/core/exif/walk.h"
#include "libtvk/edit/wholefile.h"

namespace {

enum Marker { Temporary = 0x01, StartOfImage = 0xD8, StartOfScan = 0xDA, Fill = 0xFF };

const std::string_view startOfImage = "\xFF\xD8";
const size_t sectionHead = 4;  // marker and length
const size_t mostSections = 100000;
const size_t indexBase = 4;  // offsets in an index are relative to the end of its "MPF" signature
const uint32_t entryBytes = 16, entrySize = 4, entryOffset = 8;

int byteAt(std::string_view data, size_t at)
{
    return static_cast<unsigned char>(data[at]);
}

size_t lengthAt(std::string_view data, size_t at)
{
    return size_t(byteAt(data, at) << 8 | byteAt(data, at + 1));
}

// Advances past the next marker that ends a picture or begins a section. Returns its code, or 0 if there is
// none.
int nextMarker(std::string_view file, size_t* at)
{
    for (; (*at = file.find(char(Fill), *at)) < file.size() - 1; ++*at) {
        const int code = byteAt(file, *at + 1);
        if (code > Temporary && code != Fill && (code < JPEG_RST0 || code > JPEG_RST0 + 7)) {
            *at += 2;
            return code;
        }
    }
    return 0;
}

// The offset after the end-of-image marker, or the file's size if damage hides that marker.
size_t endOfPicture(std::string_view file, size_t at)
{
    while (const int code = nextMarker(file, &at)) {
        if (code == JPEG_EOI)
            return at;
        if (file.size() - at < 2)
            break;
        at += lengthAt(file, at);
    }
    return file.size();
}

// The table of pictures in a Multi-Picture Format index, found through the index's TIFF directory.
class PictureIndex {
public:
    explicit PictureIndex(std::string_view payload) : m_payload(payload)
    {
        const uint32_t countTag = 0xB001, entriesTag = 0xB002;
        const uint64_t directory = indexBase + uint64_t(get(indexBase + 4, 4));
        uint64_t table = 0, count = 0;
        for (uint32_t i = 0; i < get(directory, 2); ++i) {
            const uint64_t field = directory + 2 + 12 * i;
            if (get(field, 2) == countTag)
                count = get(field + 8, 4);
            if (get(field, 2) == entriesTag)
                table = indexBase + uint64_t(get(field + 8, 4));
        }
        for (; table && count && table + entryBytes <= payload.size(); --count, table += entryBytes)
            entries.push_back(uint32_t(table));
    }

    // 0 outside the payload.
    uint32_t get(uint64_t at, int bytes) const
    {
        const auto* const data = reinterpret_cast<const unsigned char*>(m_payload.data());
        return at + bytes <= m_payload.size() ? order().get(data + at, bytes) : 0;
    }
    ExifOrder order() const { return {m_payload.substr(indexBase, 2) != "II"}; }

    std::vector<uint32_t> entries;  // their offsets in the payload

private:
    std::string_view m_payload;
};

void addSection(std::string* file, const JPEG_SECTION& section)
{
    const size_t length = section.payload.size() + 2;
    *file += {char(Fill), char(section.code), char(length >> 8), char(length)};
    *file += section.payload;
}

// Cuts the pictures listed in the index off the end of the file. Entries that point to no picture are
// ignored: programs that drop the pictures leave them behind.
std::vector<JPEG_SECTIONS::Further> takeFurther(std::string_view* file, std::string_view payload,
                                                size_t imageData, size_t end)
{
    const PictureIndex index(payload);
    const size_t base = size_t(payload.data() - file->data()) + indexBase;
    std::vector<std::pair<size_t, uint32_t>> places;
    for (size_t i = 1; i < index.entries.size(); ++i) {
        const size_t place = base + index.get(index.entries[i] + entryOffset, 4);
        if (place >= imageData && place < file->size() &&
            (place >= end || file->substr(place, 2) == startOfImage))
            places.emplace_back(place, index.entries[i]);
    }
    std::sort(places.begin(), places.end());
    std::vector<JPEG_SECTIONS::Further> further(places.size());
    for (size_t i = places.size(); i-- > 0;) {
        const auto [place, entry] = places[i];
        const bool isView = (index.get(entry, 4) >> 16 & 0xFF) == 2;
        further[i] = {entry, file->size() - place, std::string(file->substr(place)), isView};
        *file = file->substr(0, place);
    }
    return further;
}

// The file offset of the payload of the first section of a kind; 0 if there is none.
size_t placeOf(const std::vector<JPEG_SECTION>& sections, bool (JPEG_SECTION::*isOfKind)() const)
{
    size_t place = startOfImage.size() + sectionHead;
    for (const JPEG_SECTION& section : sections) {
        if ((section.*isOfKind)())
            return place;
        place += section.payload.size() + sectionHead;
    }
    return 0;
}

// Some cameras append a preview to the picture and store its offset from the EXIF block in their maker note;
// this updates that offset. Whatever the note's layout, it is a field of one LONG that points to an SOI
// marker, whose first byte may be scrambled. `before` and `now` are the trailer's old and new offsets from
// the payload.
void followPreview(char* payload, std::string_view trailer, size_t before, size_t now)
{
    const int size = int(lengthAt({payload - 2, 2}, 0)) - 2;
    const _tvk_metadatentry entry = {tvkMetaExif, size, reinterpret_cast<unsigned char*>(payload), nullptr};
    const ExifBlock block(&entry);
    const ExifField* const note = block.find(tvkExifPhoto, ExifMakerNote);
    const ExifOrder order = block.order();
    for (uint32_t at = 0; note && at + 12 <= note->size; ++at) {
        unsigned char* const field = block.at(note->data + at);
        const uint32_t offset = order.get(field + 8, 4);
        const size_t place = size_t(block.at(0) - entry.Data) + offset - before;
        if (order.get(field + 2, 2) == ExifLong && order.get(field + 4, 4) == 1 && place < trailer.size() &&
            trailer.substr(place + 1, 2) == "\xD8\xFF")
            order.put(field + 8, 4, uint32_t(offset + now - before));
    }
}

}  // namespace

std::string jpegHead(const std::vector<JPEG_SECTION>& sections)
{
    std::string head(startOfImage);
    for (const JPEG_SECTION& section : sections)
        addSection(&head, section);
    return head;
}

bool jpegHasUsualColours(const std::vector<JPEG_SECTION>& sections)
{
    const std::string head = jpegHead(sections);
    JpegDecoder decoder;
    return decoder.readHeader(head.data(), head.size()) &&
           (decoder.jpeg.jpeg_color_space == JCS_YCbCr || decoder.jpeg.jpeg_color_space == JCS_GRAYSCALE);
}

const char* JPEG_SECTIONS::read(std::string_view file)
{
    const char* const cutShort = "Premature EOF in JPEG file";
    if (file.substr(0, 2) != startOfImage)
        return "Not a JPEG file";
    std::string_view index;
    size_t at = 2;
    for (int code = 0; code != StartOfScan;) {
        const size_t from = at;
        code = nextMarker(file, &at);
        if (!code || code == JPEG_EOI || file.size() - at < 2)
            return cutShort;
        hasGarbage |= file.find_first_not_of(char(Fill), from) != at - 1;
        const size_t length = lengthAt(file, at);
        // A second SOI marker is that of a thumbnail, inside a section that claims to be shorter.
        if (length < 2 || code == StartOfImage)
            return "Erroneous JPEG marker length";
        if (length > file.size() - at)
            return cutShort;
        if (sections.size() == mostSections)
            return "No more memory";
        const std::string_view payload = file.substr(at + 2, length - 2);
        sections.push_back({code, std::string(payload)});
        if (index.empty() && sections.back().isIndex())
            index = payload;
        if (!exifRead && sections.back().isExif())
            exifRead = at + 2;
        at += length;
    }

    const size_t end = endOfPicture(file, at);
    if (!index.empty())
        further = takeFurther(&file, index, at, end);
    sizeRead = std::min(end, file.size());
    imageData = file.substr(at, sizeRead - at);
    trailer = file.substr(sizeRead);
    return nullptr;
}

std::string JPEG_SECTIONS::picture() const
{
    return jpegHead(sections) + imageData;
}

std::string JPEG_SECTIONS::file() const
{
    std::string file = picture();
    const size_t size = file.size();
    file += trailer;

    if (const size_t exif = exifRead ? placeOf(sections, &JPEG_SECTION::isExif) : 0)
        followPreview(&file[exif], trailer, sizeRead - exifRead, size - exif);

    const size_t payload = placeOf(sections, &JPEG_SECTION::isIndex);
    if (!payload || further.empty())
        return file;
    const auto section = std::find_if(sections.begin(), sections.end(), std::mem_fn(&JPEG_SECTION::isIndex));
    const PictureIndex index(section->payload);
    const auto put = [&](uint32_t at, size_t value) {
        index.order().put(reinterpret_cast<unsigned char*>(&file[payload + at]), 4, uint32_t(value));
    };
    const auto resize = [&](uint32_t entry, size_t before, size_t now) {
        if (const uint32_t stored = index.get(entry + entrySize, 4))
            put(entry + entrySize, stored + now - before);
    };
    resize(index.entries[0], sizeRead, size);
    for (const Further& next : further) {
        resize(next.entry, next.sizeRead, next.data.size());
        put(next.entry + entryOffset, file.size() - payload - indexBase);
        file += next.data;
    }
    return file;
}

void JPEG_SECTIONS::gatherLateMetadata()
{
    const std::string_view data = imageData;
    std::string scans;
    size_t at = 0, taken = 0;
    while (const int code = nextMarker(data, &at)) {
        if (data.size() - at < 2 || lengthAt(data, at) < 2 || sections.size() == mostSections)
            break;
        // Damaged data may look like a section; a real one is followed by a marker.
        const size_t end = at + lengthAt(data, at);
        if (code != StartOfScan &&
            (end + 1 >= data.size() || byteAt(data, end) != Fill || !byteAt(data, end + 1)))
            continue;
        JPEG_SECTION section = {code, std::string(data.substr(at + 2, end - at - 2))};
        // JFIF, index and Adobe sections are ignored here; moving them to the header would activate them.
        if (section.isMetadata() && !section.isJfif() && !section.isIndex() && code != MarkerAdobe) {
            sections.insert(sections.end() - 1, std::move(section));
            scans += data.substr(taken, at - 2 - taken);
            taken = end;
        }
        at = end;
    }
    imageData.replace(0, taken, scans);
}

JPEG_SECTION* JPEG_SECTIONS::findExif()
{
    const auto found = std::find_if(sections.begin(), sections.end(), std::mem_fn(&JPEG_SECTION::isExif));
    return found == sections.end() ? nullptr : &*found;
}

short tvkEditJpeg(const char* source, const char* destination,
                  const std::function<short(JPEG_SECTIONS&)>& change)
{
    return tvkEditFile(source, destination, [&](const std::string& content, std::string* changed) -> short {
        JPEG_SECTIONS jpeg;
        if (const char* const why = jpeg.read(content)) {
            fprintf(stderr, "%s\n", why);
            return tvkReadError;
        }
        if (jpeg.hasGarbage)
            fputs("Warning: garbage data found in JPEG file\n", stderr);
        if (const short failure = change(jpeg))
            return failure;
        for (const JPEG_SECTION& section : jpeg.sections)
            if (section.payload.size() > JPEG_SECTION::largest)
                return tvkDeclined;
        *changed = jpeg.file();
        return tvkOk;
    });
}
