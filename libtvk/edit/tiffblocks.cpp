// Edits the IPTC records, image resources and XMP packet of a TIFF file's first page. Nothing else moves,
// since maker notes and private tags hold offsets that we cannot update: the blocks and a new directory are
// appended to the file.
#include <algorithm>
#include <set>

#include "libtvk/core/exceptions.h"
#include "libtvk/edit/edit.h"
#include "libtvk/edit/wholefile.h"
#include "libtvk/formats/tiff/state.h"

namespace {

// The header holds the byte order, the number 42 and, at offset 4, the link to the first
// directory.
const size_t headerSize = 8, firstLink = 4, fieldSize = 12;

// Reading, writing and comparing all loop over this table, and findUsed() takes its limit from the
// table's length, so a new block needs a row here and a member in tvkTiffBlocks.
const struct BlockField {
    uint16_t tag, type;
    std::string tvkTiffBlocks::*block;
} blockFields[] = {
    {TiffXmp, ExifByte, &tvkTiffBlocks::xmp},
    {TiffIptc, ExifUndefined, &tvkTiffBlocks::iptc},
    {TiffPhotoshop, ExifByte, &tvkTiffBlocks::resources},
};

bool isBlock(const TiffField& field)
{
    return std::any_of(std::begin(blockFields), std::end(blockFields),
                       [&](const BlockField& known) { return known.tag == field.tag; });
}

// The end is exclusive, so neighbours such as 0–8 and 8–20 do not overlap. The default range 0–0
// overlaps nothing and stands for a value without bytes of its own.
struct Range {
    uint64_t begin, end;

    bool overlaps(const Range& other) const { return begin < other.end && other.begin < end; }
};

class TiffEditor {
public:
    // The file must not be empty, as its first byte selects the byte order; open() checks for a
    // whole header. File and stream are not copied and must outlive the editor. m_order has to be
    // declared before m_first, which is built from it.
    TiffEditor(const std::string& file, _tvk_iostream_* stream)
        : m_file(file), m_stream(stream), m_order{file[0] == 'M'}, m_first(stream, m_order.bigEndian)
    {
    }

    // Has to succeed before blocks() or write() is used, since it fills the fields, blocks and
    // ranges they rely on.
    short read()
    {
        if ((m_file.compare(0, 2, "II") && m_file.compare(0, 2, "MM")) || numberAt(2, 2) != 42)
            return tvkNoFormat;
        const uint32_t place = numberAt(firstLink, 4);
        // An unreadable directory gets the end UINT64_MAX, so the size test below catches it along
        // with one that is cut off. It also ensures that the link at end - 4 can be read.
        m_directory = rangeOf(m_first, place, m_first.read(place));
        if (m_directory.end > m_file.size())
            return tvkReadError;
        if (tvkIsCameraRawTiff(m_stream, m_first))
            return tvkNoFormat;
        for (const BlockField& field : blockFields) {
            const std::vector<unsigned char> bytes = m_first.data(field.tag);
            (m_blocks.*field.block).assign(bytes.begin(), bytes.end());
        }
        return findUsed() ? tvkOk : tvkReadError;
    }

    const tvkTiffBlocks& blocks() const { return m_blocks; }

    // Builds the new file from a copy without the old blocks, then appends the new blocks and the
    // directory, and lastly points the header to that directory.
    short write(const tvkTiffBlocks& blocks, std::string* file) const
    {
        *file = withoutOldBlocks();
        std::vector<TiffField> fields = m_first.fields();
        // The old block fields go first, so each tag occurs once afterwards. An empty block gets
        // no field, which removes it.
        fields.erase(std::remove_if(fields.begin(), fields.end(), isBlock), fields.end());
        for (const auto& [tag, type, block] : blockFields) {
            const std::string& value = blocks.*block;
            if (value.empty())
                continue;
            // The count equals the size in bytes because both types in the table are one byte
            // wide.
            TiffField field = {tag, type, uint32_t(value.size()), {}};
            // A value of up to 4 bytes is stored in the field itself, padded with zeros; one of 5
            // bytes is appended and the field holds its offset.
            if (value.size() > sizeof field.value)
                m_order.put(field.value, 4, append(value, file));
            else
                std::copy(value.begin(), value.end(), field.value);
            fields.push_back(field);
        }
        // TIFF requires the fields of a directory in ascending order of their tags.
        std::stable_sort(fields.begin(), fields.end(),
                         [](const TiffField& a, const TiffField& b) { return a.tag < b.tag; });
        std::string directory = number(uint32_t(fields.size()), 2);
        for (const TiffField& field : fields) {
            directory += number(field.tag, 2) + number(field.type, 2) + number(field.count, 4);
            directory.append(std::begin(field.value), std::end(field.value));
        }
        // The last 4 bytes of the old directory are its link to the next one. They are copied as
        // they are, so the following pages stay reachable.
        const uint32_t place = append(directory + m_file.substr(m_directory.end - 4, 4), file);
        file->replace(firstLink, 4, number(place, 4));
        // Offsets were cut to 32 bits and the field count to 16 while writing. A result that
        // exceeds either limit holds wrong numbers and is declined.
        return file->size() > UINT32_MAX || fields.size() > UINT16_MAX ? tvkDeclined : tvkOk;
    }

private:
    // Does not check the range; callers make sure that the bytes lie within the file.
    uint32_t numberAt(uint64_t place, int width) const
    {
        return m_order.get(reinterpret_cast<const unsigned char*>(&m_file[place]), width);
    }
    std::string number(uint32_t value, int width) const
    {
        unsigned char bytes[4];
        m_order.put(bytes, width, value);
        return {bytes, bytes + width};
    }
    static uint32_t append(const std::string& bytes, std::string* file)
    {
        // TIFF offsets must be even, so an odd size gets a padding byte: 101 becomes 102.
        file->resize(file->size() + file->size() % 2);
        const size_t place = file->size();
        *file += bytes;
        return uint32_t(place);
    }

    // Includes the link to the next directory. The range of an unreadable directory ends at UINT64_MAX.
    static Range rangeOf(const TiffDirectory& directory, uint64_t place, short failure)
    {
        // Two bytes for the count, 12 per field and 4 for the link: a directory with 3 fields at
        // offset 8 ends at 50. The directory is passed by reference, so its fields are looked at
        // after the caller's read() has filled them.
        return {place, failure ? UINT64_MAX : place + 2 + fieldSize * directory.fields().size() + 4};
    }
    Range rangeOf(const TiffField& field) const
    {
        const uint32_t place = m_order.get(field.value, 4);
        // A value of up to 4 bytes lies inside the directory, whose own range covers it.
        return field.size() > sizeof field.value ? Range{place, place + field.size()} : Range{};
    }

    // A strip without a byte count is assumed to reach to the end of the file.
    void addPixels(const TiffDirectory& directory, int placesTag, int sizesTag)
    {
        const std::vector<uint32_t> places = directory.numbers(placesTag, m_file.size());
        const std::vector<uint32_t> sizes = directory.numbers(sizesTag, places.size());
        for (size_t i = 0; i < places.size(); ++i) {
            const uint64_t place = places[i], size = i < sizes.size() ? sizes[i] : 0;
            // An offset of 0 means no data. The maximum keeps the end from falling before the
            // beginning if the offset lies behind the end of the file; findUsed() then rejects
            // that range.
            if (place)
                m_used.push_back({place, size ? place + size : std::max<uint64_t>(m_file.size(), place)});
        }
    }

    void addContents(const TiffDirectory& directory, std::vector<uint32_t>* toRead)
    {
        // Just the first page's blocks may be erased. Those of other pages count as used, as do
        // all other values.
        for (const TiffField& field : directory.fields())
            (&directory == &m_first && isBlock(field) ? m_old : m_used).push_back(rangeOf(field));
        addPixels(directory, TiffStripOffsets, TiffStripByteCounts);
        addPixels(directory, TiffTileOffsets, TiffTileByteCounts);
        addPixels(directory, TiffJpegInterchangeFormat, TiffJpegInterchangeLength);
        for (const int tag : {ExifSubDirectories, ExifPhotoDirectory, ExifGpsDirectory, ExifInteropDirectory})
            for (const uint32_t place : directory.numbers(tag, m_file.size()))
                toRead->push_back(place);
    }

    // Collects the byte ranges in use. False for a damaged file, where appended data could be mistaken for
    // the missing part.
    bool findUsed()
    {
        // With the header in use, withoutOldBlocks() cannot cut into it.
        m_used = {{0, headerSize}};
        m_old = {m_directory};
        std::vector<uint32_t> toRead = {numberAt(m_directory.end - 4, 4)};
        addContents(m_first, &toRead);
        // Each offset is read once, so directories that link in a circle do not loop forever. The
        // first directory is not entered in `seen`: if another one links back to it, it is read
        // again as used and therefore kept.
        for (std::set<uint32_t> seen; !toRead.empty();) {
            const uint32_t place = toRead.back();
            toRead.pop_back();
            if (!place || !seen.insert(place).second)
                continue;
            TiffDirectory directory(m_stream, m_order.bigEndian);
            const Range range = rangeOf(directory, place, directory.read(place));
            // The second test bounds time and memory for files whose directories list more ranges
            // than the file has bytes.
            if (range.end > m_file.size() || m_used.size() + toRead.size() > m_file.size())
                return false;
            m_used.push_back(range);
            addContents(directory, &toRead);
            if (directory.find(TiffImageWidth))  // only a picture's directory has a valid link to the next
                toRead.push_back(numberAt(range.end - 4, 4));
        }
        const auto isCut = [&](const Range& range) { return range.end > m_file.size(); };
        // The first directory adds one range and each of its block fields another, even when the
        // value is stored in the field. More than that means that a block tag occurs twice.
        return std::none_of(m_used.begin(), m_used.end(), isCut) &&
               std::none_of(m_old.begin(), m_old.end(), isCut) && m_old.size() <= 1 + std::size(blockFields);
    }

    // Erases the old blocks and directory: removed texts must not stay in the file, and it must not grow with
    // every change. Ranges that are also used elsewhere are kept, since pages may share their blocks.
    std::string withoutOldBlocks() const
    {
        std::vector<Range> old = m_old;
        // Going from the back lets the end retreat step by step: in a file of 200 bytes, a
        // directory at 150–200 moves it to 150, and a block at 100–150 then to 100.
        std::sort(old.begin(), old.end(), [](const Range& a, const Range& b) { return a.end > b.end; });
        std::string file = m_file;
        uint64_t end = file.size();
        for (const Range& range : old) {
            const auto overlaps = [&](const Range& used) { return used.overlaps(range); };
            if (range.end == 0 || std::any_of(m_used.begin(), m_used.end(), overlaps))
                continue;
            // A range in the middle is just zeroed, since nothing behind it may move. Those at the
            // end are cut off as well.
            std::fill(&file[range.begin], &file[range.end], '\0');
            // Recognises the byte that append() inserts. A block at 100–149 does not reach an end
            // of 150, but byte 149 is zero and 149 is odd, so the end moves to 100.
            const bool isPadded = range.end % 2 && range.end + 1 == end && !file[range.end];
            if (range.end >= end || isPadded)
                end = std::min(end, range.begin);
        }
        // A zero byte that was taken for padding may be a one-byte strip.
        for (const Range& used : m_used)
            end = std::max(end, used.end);
        file.resize(end);
        return file;
    }

    const std::string& m_file;
    _tvk_iostream_* const m_stream;
    const ExifOrder m_order;
    TiffDirectory m_first;
    Range m_directory = {};
    tvkTiffBlocks m_blocks;
    std::vector<Range> m_old, m_used;  // the first directory with its blocks, and all the rest
};

// Stream and editor exist just for the duration of `use`, which must not keep references to them.
template <class Use>
short open(const std::string& file, const Use& use)
{
    if (file.size() < headerSize)
        return tvkReadError;
    const MemoryStream stream(file.data(), file.size());
    if (!stream)
        return tvkNoMemory;
    TiffEditor tiff(file, stream);
    if (const short failure = tiff.read())
        return failure;
    return use(tiff);
}

}  // namespace

// The caller's blocks are assigned after a successful read; on failure they keep their contents.
short tvkTIFFGetBlocks(const char* path, tvkTiffBlocks* blocks)
{
    return tvkCatch([&]() -> short {
        std::string content;
        if (const short failure = tvkReadWholeFile(path, &content))
            return failure;
        return open(content, [&](const TiffEditor& tiff) -> short {
            *blocks = tiff.blocks();
            return tvkOk;
        });
    });
}

short tvkTIFFEditBlocks(const char* path, const std::function<void(tvkTiffBlocks&)>& change)
{
    return tvkEditFile(path, path, [&](const std::string& content, std::string* changed) {
        return open(content, [&](const TiffEditor& tiff) -> short {
            tvkTiffBlocks blocks = tiff.blocks();
            change(blocks);
            // Writes as soon as one block differs from what was read. If none does, the content is
            // returned as it was, without moving the directory.
            for (const BlockField& field : blockFields)
                if (blocks.*field.block != tiff.blocks().*field.block)
                    return tiff.write(blocks, changed);
            *changed = content;
            return tvkOk;
        });
    });
}
