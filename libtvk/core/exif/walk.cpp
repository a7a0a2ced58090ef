/*
 * Parses the TIFF structure in an EXIF block into flat lists of directories, fields and links,
 * then reads and changes values through them. The constructor checks the header, adds the first
 * directory and reads each directory in turn, while reading may add further ones to the same list.
 * addDirectory checks the bounds of the entries, and readField clips each value to the block, so
 * later accesses rely on the field's whole flag instead of checking again. An ExifBlock does not
 * copy the data: it points into the entry it was made from, so writes change that entry, and the
 * data must outlive the block.
 */
#include "libtvk/core/exif/walk.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

const int signatureSize = 6;
const char signature[] = "Exif\0";  // and the zero byte that ends the literal

// A JPEG holds 64 KB at most, other files a few megabytes of previews. Changing a block takes several times
// its size.
const int largestBlock = 16 << 20;

const int mostOffsets = 32;  // of directories. Cameras write four or five

}  // namespace

int exifTypeSize(int type)
{
    // Indexed by the type number. The 0 for unknown types matters to readField, which then never
    // marks the field as whole.
    static const int sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    return type >= 0 && type <= ExifDirectoryOffset ? sizes[type] : 0;
}

int ExifField::pointedGroup() const
{
    // A field with several values or another type is not followed, even if its tag names a
    // directory.
    if (count != 1 || !isExifOffsetType(type))
        return 0;
    switch (tag) {
        case ExifPhotoDirectory:
            return tvkExifPhoto;
        case ExifGpsDirectory:
            return tvkExifGps;
        case ExifInteropDirectory:
            return ExifInterop;
        default:
            return 0;
    }
}

bool isExif(const _tvk_metadatentry* entry)
{
    // The size is tested first, so memcmp never reads past a short entry.
    return entry->Type == tvkMetaExif && entry->Size >= signatureSize &&
           !memcmp(entry->Data, signature, signatureSize);
}

ExifBlock::ExifBlock(const _tvk_metadatentry* entry)
{
    if (!isExif(entry) || entry->Size > largestBlock)
        return;
    m_tiff = entry->Data + signatureSize;
    m_size = uint32_t(entry->Size - signatureSize);
    // Eight bytes hold the byte order, the number 42 and the offset of the first directory. Each
    // early return leaves the list of directories empty, which callers see as a block without
    // fields.
    if (m_size < 8 || (memcmp(m_tiff, "II", 2) && memcmp(m_tiff, "MM", 2)))
        return;
    m_order.bigEndian = *m_tiff == 'M';
    if (m_order.get(m_tiff + 2, 2) != 42)
        return;
    addDirectory(4, tvkExifIfd0);
    // The list grows during the loop, so it needs an index and a fresh size() each time; iterators
    // would become invalid.
    for (size_t i = 0; i < m_directories.size(); ++i)
        readDirectory(i);
}

// A directory that overlaps a known one is skipped, which guarantees that every chain ends.
void ExifBlock::addDirectory(uint32_t link, int group)
{
    ExifDirectory added = {group, m_order.get(at(link), 4), 0, 0};
    // Rejected offsets count as well, which limits the work on a damaged block. The last test
    // leaves room for the two bytes of the count.
    if (++m_offsets > mostOffsets || added.place < 8 || added.place > m_size - 2)
        return;
    added.count = m_order.get(at(added.place), 2);
    // Dividing avoids the overflow that 12 * count could cause. In a block of 100 bytes, a
    // directory at 8 can have (100 - 8 - 2) / 12 = 7 entries at most. This test must precede
    // looksLikeDirectory, which reads the entries.
    if (added.count > (m_size - added.place - 2) / 12 || !looksLikeDirectory(added))
        return;
    // A second offset to a known directory is still recorded as a link, though the directory is
    // read only once. Directories that merely touch do not overlap.
    for (const ExifDirectory& known : m_directories) {
        if (added.place == known.place)
            m_links.push_back(link);
        if (added.place < known.end() && known.place < added.end())
            return;
    }
    m_links.push_back(link);
    m_directories.push_back(added);
}

// A corrupt offset can point anywhere, and a corrupt count can be too large. Phones without a position write
// an empty GPS directory.
bool ExifBlock::looksLikeDirectory(const ExifDirectory& directory) const
{
    uint32_t known = 0;
    for (uint32_t entry = directory.place + 2; entry < directory.end(); entry += 12)
        known += exifTypeSize(int(m_order.get(at(entry + 2), 2))) > 0;
    // At least half of the types must be known: of three entries, two are enough and one is not.
    // An empty directory passes.
    return known * 2 >= directory.count;
}

void ExifBlock::readDirectory(size_t index)
{
    // Has to be set before the fields are added and before the copy below, because hasNext uses it
    // to find them. The fields of one directory stay contiguous, as directories found meanwhile
    // are read later.
    m_directories[index].first = m_fields.size();
    // A copy, since addDirectory may enlarge the vector and move its elements.
    const ExifDirectory directory = m_directories[index];
    for (uint32_t entry = directory.place + 2; entry < directory.end(); entry += 12) {
        m_fields.push_back(readField(entry, directory.group));
        if (const int group = m_fields.back().pointedGroup())
            addDirectory(entry + 8, group);
    }
    // After the other directories, the next-directory offset has no meaning.
    const bool mayLeadOn =
        directory.group == tvkExifIfd0 || (directory.group == ExifReduced && directory.count);
    // Must follow the loop, as hasNext looks at the fields just read.
    if (mayLeadOn && hasNext(directory))
        addDirectory(directory.end(), ExifReduced);
}

// If a value starts where the offset should be, the writer has omitted the offset.
bool ExifBlock::hasNext(const ExifDirectory& directory) const
{
    const uint32_t place = directory.end();
    if (place + 4 > m_size)
        return false;
    for (size_t i = directory.first; i < directory.first + directory.count; ++i)
        if (m_fields[i].data >= place && m_fields[i].data < place + 4)
            return false;
    return true;
}

ExifField ExifBlock::readField(uint32_t entry, int group) const
{
    ExifField field = {};
    field.group = group;
    field.tag = uint16_t(m_order.get(at(entry), 2));
    field.type = uint16_t(m_order.get(at(entry + 2), 2));
    field.count = m_order.get(at(entry + 4), 4);
    field.entry = entry;
    // In 64 bits, because a corrupt count times 8 can exceed 32 bits.
    const uint64_t size = uint64_t(field.count) * exifTypeSize(field.type);
    // Two SHORTs take 4 bytes and lie in the entry itself; three take 6 and are found through the
    // offset. Limiting that offset to the block's size keeps the subtraction below from wrapping.
    field.data = size > 4 ? std::min(m_order.get(at(entry + 8), 4), m_size) : entry + 8;
    field.size = uint32_t(std::min<uint64_t>(size, m_size - field.data));
    // An unknown type or a count of 0 gives size 0 and is never whole, so find() passes over it.
    field.whole = size && field.size == size;
    return field;
}

const ExifField* ExifBlock::find(int groups, int tag) const
{
    // Groups is a mask, so one call can search several groups. The order of the walk decides which
    // match comes first.
    for (const ExifField& field : m_fields)
        if (field.group & groups && field.tag == tag && field.whole)
            return &field;
    return nullptr;
}

const ExifField* ExifBlock::find(const ExifDirectory& directory, int tag) const
{
    for (size_t i = directory.first; i < directory.first + directory.count; ++i)
        if (m_fields[i].tag == tag && m_fields[i].whole)
            return &m_fields[i];
    return nullptr;
}

const ExifDirectory* ExifBlock::thumbnail() const
{
    for (const ExifDirectory& directory : m_directories) {
        const ExifField* const offset = find(directory, ExifThumbnailOffset);
        const ExifField* const length = find(directory, ExifThumbnailLength);
        if (directory.group == tvkExifIfd0 || !offset || !length || !isExifOffsetType(offset->type) ||
            !isExifOffsetType(length->type) || offset->count != 1 || length->count != 1)
            continue;
        const uint32_t place = m_order.get(at(offset->data), 4);
        const uint32_t size = m_order.get(at(length->data), 4);
        // The order of the tests keeps the subtraction from wrapping. In a block of 1000 bytes, a
        // thumbnail at 900 may have 100 bytes but not 101.
        if (place && size && place <= m_size && size <= m_size - place)
            return &directory;
    }
    return nullptr;
}

double ExifBlock::number(const ExifField& field, uint32_t index) const
{
    // A whole field has all its values in the block, so an index below the count is enough for the
    // reads that follow.
    if (!field.whole || index >= field.count)
        return NAN;
    const int width = exifTypeSize(field.type);
    const unsigned char* const from = at(field.data + index * width);
    // Values of 8 bytes are read as two halves, which are either the two parts of a fraction or
    // the halves of a double.
    const uint32_t first = m_order.get(from, std::min(width, 4));
    const uint32_t second = width == 8 ? m_order.get(from + 4, 4) : 0;
    switch (field.type) {
        case ExifByte:
        case ExifShort:
        case ExifLong:
        case ExifDirectoryOffset:
            return first;
        case ExifSignedByte:
            // The cast restores the sign: 0xFF becomes -1.
            return int8_t(first);
        case ExifSignedShort:
            return int16_t(first);
        case ExifSignedLong:
            return int32_t(first);
        case ExifRational:
            return second ? double(first) / second : NAN;
        case ExifSignedRational:
            return second ? double(int32_t(first)) / int32_t(second) : NAN;
        case ExifFloat: {
            float value;
            memcpy(&value, &first, sizeof value);
            return value;
        }
        case ExifDouble: {
            // The half that comes first in the block is the upper one only in big-endian order.
            const uint64_t bits =
                m_order.bigEndian ? uint64_t(first) << 32 | second : uint64_t(second) << 32 | first;
            double value;
            memcpy(&value, &bits, sizeof value);
            return value;
        }
        default:
            return NAN;
    }
}

std::string ExifBlock::text(const ExifField& field) const
{
    const char* const from = reinterpret_cast<const char*>(at(field.data));
    // The search stops at the end of the field, as the text may lack a closing zero byte.
    return std::string(from, strnlen(from, field.size));
}

// Does not test whole, so pass a field that find() returned. The ExifField itself keeps its old
// type even when the entry changes to LONG.
bool ExifBlock::setNumber(const ExifField& field, uint32_t value) const
{
    unsigned char* const to = at(field.data);
    switch (field.type) {
        case ExifShort:
            if (value <= 0xFFFF) {
                m_order.put(to, 2, value);
                return true;
            }
            // A single SHORT leaves two of the entry's four value bytes unused, so 70000 fits
            // there as a LONG. With more values there is no such room.
            if (field.count != 1)
                return false;
            m_order.put(at(field.entry + 2), 2, ExifLong);
            m_order.put(to, 4, value);
            return true;
        case ExifLong:
        case ExifSignedLong:
            m_order.put(to, 4, value);
            return true;
        case ExifRational:
        case ExifSignedRational:
            m_order.put(to, 4, value);
            // The denominator becomes 1, whatever it was, so that the fraction equals value.
            m_order.put(to + 4, 4, 1);
            return true;
        default:
            return false;
    }
}
