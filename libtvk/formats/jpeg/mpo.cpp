// Multi-Picture Format: JPEG files one after another. The first one holds an index of them all.
#include <algorithm>

#include "libtvk/core/beside/beside.h"
#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/jpeg/jpeg.h"

namespace {

struct Index {
    int64_t base = 0;  // the file offset to which the index's offsets are relative
    uint32_t count = 0, entries = 0, entriesSize = 0;
};

class IndexReader {
public:
    IndexReader(_tvk_iostream_* stream, size_t size, bool bigEndian)
        : m_in(stream, size), m_bigEndian(bigEndian)
    {
    }
    uint16_t two() { return m_bigEndian ? m_in.be16() : m_in.le16(); }
    uint32_t four() { return m_bigEndian ? m_in.be32() : m_in.le32(); }
    bool cut() const { return m_in.cut(); }

private:
    ByteReader m_in;
    const bool m_bigEndian;
};

// The EXIF block must be the first segment.
bool takeExif(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 6);
    const bool found = head.be32() == 0xFFD8FFE1;
    const size_t length = head.be16();
    if (!found || length < 2)
        return false;
    const ByteReader exif(stream, length - 2);
    if (exif.size() >= 6 && !memcmp(exif.data(), "Exif", 4))
        AddMetadata(context, tvkMetaExif, exif.data(), int(exif.size()));
    return true;
}

// Seeks to the index; false when a segment other than a comment or APP2 comes first.
bool findIndex(_tvk_iostream_* stream)
{
    const int comment = 0xFF00 | JPEG_COM, application2 = 0xFF00 | MarkerIcc;
    for (;;) {
        ByteReader marker(stream, 8);
        const int code = marker.be16(), length = marker.be16();
        if (length < 2 || (code != comment && code != application2))
            return false;
        const uint8_t* const name = marker.take(4);
        if (name && !memcmp(name, "MPF", 4))
            return true;
        if (!name || tvkStreamSeekFromCurrent(stream, length - 6))
            return false;
    }
}

bool readIndex(_tvk_iostream_* stream, Index* index, bool* bigEndian)
{
    const int countTag = 0xB001, entriesTag = 0xB002;
    index->base = ftello(stream->File);
    ByteReader head(stream, 4);
    *bigEndian = head.le32() != le32Of("II*\0");
    const uint32_t place = IndexReader(stream, 4, *bigEndian).four();
    fseeko(stream->File, index->base + place, SEEK_SET);
    const int fields = IndexReader(stream, 2, *bigEndian).two();
    IndexReader in(stream, size_t(fields) * 12, *bigEndian);
    for (int i = 0; i < fields && !in.cut(); ++i) {
        const int tag = in.two(), type = in.two();
        const uint32_t count = in.four(), value = in.four();
        if (count == 0 || type < 1 || type > 13)
            continue;
        if (tag == countTag)
            index->count = value;
        if (tag == entriesTag) {
            index->entries = value;
            index->entriesSize = count;
        }
    }
    return !in.cut();
}

// The file offset of a picture; 0, that of the first one, when the index gives none.
int64_t findPicture(_tvk_iostream_* stream, const Index& index, bool bigEndian, int number)
{
    const int64_t entrySize = 16;
    if (number < 1 || uint32_t(number) >= index.count)
        return 0;
    fseeko(stream->File, index.base + index.entries + number * entrySize, SEEK_SET);
    IndexReader entry(stream, entrySize, bigEndian);
    entry.four();  // kind of picture
    entry.four();  // size
    const uint32_t place = entry.four();
    return entry.cut() || place == 0 ? 0 : index.base + place;
}

short LoadMpo(_tvk_iostream_* stream, _ld_fileio* context)
{
    Index index;
    bool bigEndian;
    if (!takeExif(stream, context) || !findIndex(stream) || !readIndex(stream, &index, &bigEndian))
        return tvkNotRecognised;
    const uint32_t most = uint32_t(std::min<int64_t>(index.entriesSize, stream->Size) / 16);
    index.count = std::min(index.count, most);
    context->NumberOfImages = int(std::max(index.count, 1u));
    const int64_t place = findPicture(stream, index, bigEndian, context->Params.ImageWanted);
    fseeko(stream->File, place, SEEK_SET);
    const short result = LoadJpegData(stream, context, "MPO", 0);
    // After tvkNotRecognised another JPEG reader would be tried, and deliver the first picture instead.
    return place > 0 && result == tvkNotRecognised ? short(tvkCorrupt) : result;
}

}  // namespace

extern const FormatRows mpoFormats = {
    formatRow("mpo", "Multiple Picture", "mpo").reads(LoadMpo).looksBeside(tvkArchiveBeside).byContent(),
};
