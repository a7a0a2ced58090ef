/*
 * Collects the entries of a TIFF directory and lays them out as one block of bytes for a given
 * place in the file. The set and add methods and addGroup fill m_entries, one entry for a tag;
 * build then writes the table of entries, with longer values and whole Exif groups behind it.
 * Offsets count from the start of the file, so the block is valid only at the place passed to
 * build.
 */
#include "libtvk/formats/tiff/write/directory.h"

#include <cstdlib>

namespace {

const ExifOrder order = {false};

}  // namespace

void TiffDirectoryWriter::set(int tag, ExifType type, const std::vector<uint32_t>& values)
{
    // A rational is passed as two values of 4 bytes, so {300, 1} makes 8 bytes and a count of 1.
    const int size = type == ExifRational ? 4 : exifTypeSize(type);
    Bytes bytes(values.size() * size_t(size));
    for (size_t i = 0; i < values.size(); ++i)
        order.put(&bytes[i * size_t(size)], size, values[i]);
    set(tag, type, bytes.data(), bytes.size());
}

void TiffDirectoryWriter::set(int tag, ExifType type, const void* data, size_t size)
{
    const unsigned char* const bytes = static_cast<const unsigned char*>(data);
    m_entries[tag] = {type, uint32_t(size / size_t(exifTypeSize(type))), Bytes(bytes, bytes + size), {}, 0};
}

// For data that lies elsewhere in the file. The place is stored as a 4-byte value, which build
// puts into the entry itself; type and count are then replaced to describe the data instead of the
// offset.
void TiffDirectoryWriter::setPlace(int tag, ExifType type, uint32_t size, uint32_t place)
{
    set(tag, ExifLong, {place});
    m_entries[tag].type = type;
    m_entries[tag].count = size;
}

void TiffDirectoryWriter::add(const _tvk_exifentry& entry)
{
    const unsigned char* const value = entry.Data ? entry.Data : entry.Value;
    const size_t size = size_t(entry.Count) * size_t(exifTypeSize(entry.Type));
    // An entry that is already there wins over the added one, and empty ones are dropped.
    if (size > 0 && !m_entries.count(entry.Tag))
        set(entry.Tag, ExifType(entry.Type), value, size);
}

void TiffDirectoryWriter::addGroup(int tag, const std::shared_ptr<const _tvk_exiftable>& table, int group)
{
    int size = 0;
    // Built only to learn the size, since an empty group gets no entry. build repeats it with the
    // real position.
    free(ExifBuildIFD(table.get(), group, 0, &size));
    if (size > 0)
        m_entries[tag] = {ExifLong, 1, {}, table, group};
}

void TiffDirectoryWriter::leadToMakerNote(unsigned char* group) const
{
    // A group is a 2-byte count followed by entries of 12 bytes: tag, type, count at 4 and offset
    // at 8.
    unsigned char* entry = group + 2;
    for (uint32_t left = order.get(group, 2); left > 0; --left, entry += 12)
        if (order.get(entry, 2) == ExifMakerNote) {
            order.put(entry + 4, 4, m_makerNote.size);
            order.put(entry + 8, 4, m_makerNote.place);
        }
}

TiffDirectoryWriter::Bytes TiffDirectoryWriter::build(uint32_t place) const
{
    Bytes built(nextPlace() + 4);
    order.put(&built[0], 2, uint32_t(m_entries.size()));
    size_t at = 2;
    for (const auto& [tag, entry] : m_entries) {
        order.put(&built[at], 2, uint32_t(tag));
        order.put(&built[at + 2], 2, entry.type);
        order.put(&built[at + 4], 4, entry.count);
        const uint32_t end = place + uint32_t(built.size());
        if (entry.table) {
            int size = 0;
            unsigned char* const group = ExifBuildIFD(entry.table.get(), entry.group, end - 8, &size);
            if (group && entry.group == tvkExifPhoto && m_makerNote.size)
                leadToMakerNote(group);
            built.insert(built.end(), group, group + size);
            free(group);
        } else if (entry.value.size() > 4) {
            built.insert(built.end(), entry.value.begin(), entry.value.end());
        }
        // TIFF keeps values of up to 4 bytes in the entry: two shorts fit, three go behind the
        // table.
        if (entry.table || entry.value.size() > 4)
            order.put(&built[at + 8], 4, end);
        else
            std::copy(entry.value.begin(), entry.value.end(), &built[at + 8]);
        // Keeps the next value at an even distance from the start: 35 bytes become 36.
        built.resize(built.size() + built.size() % 2);
        at += 12;
    }
    return built;
}
