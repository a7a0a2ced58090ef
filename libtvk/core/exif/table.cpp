// EXIF data as a table of entries, which readers of other formats fill and their writers take apart.
#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>

#include "libtvk/core/exif/walk.h"

namespace {

// File offsets are meaningless in a table. New ones are computed when a directory is built.
bool isOffset(int tag)
{
    // The byte counts go too, since they say nothing without their offsets.
    static const int tags[] = {ExifStripOffsets,    ExifStripByteCounts, ExifTileOffsets,
                               ExifTileByteCounts,  ExifSubDirectories,  ExifThumbnailOffset,
                               ExifThumbnailLength, ExifPhotoDirectory,  ExifGpsDirectory,
                               ExifInteropDirectory};
    return std::find(std::begin(tags), std::end(tags), tag) != std::end(tags);
}

// The size of the units that are byte-swapped.
uint32_t turnedBytes(int type)
{
    // A rational is two four-byte numbers; turning all eight bytes at once would swap numerator
    // and denominator.
    return type == ExifRational || type == ExifSignedRational ? 4 : exifTypeSize(type);
}

// Copies one field into a new entry, in the table's byte order. If memory for the value runs out,
// the entry stays in the table with null Data, so EXIFFree can still release everything.
bool addField(_tvk_exiftable* table, const ExifBlock& block, const ExifField& field)
{
    _tvk_exifentry* const entry = MetadataExifEntryNew(table);
    if (!entry)
        return false;
    entry->Tag = field.tag;
    entry->Type = field.type;
    entry->Group = field.group;
    entry->Count = int(field.count);
    unsigned char* value = entry->Value;
    // A value that fits stays inside the entry, and Data and Length remain zero.
    if (field.size > sizeof entry->Value) {
        value = entry->Data = static_cast<unsigned char*>(malloc(field.size));
        if (!value)
            return false;
        entry->Length = int(field.size);
    }
    memcpy(value, block.at(field.data), field.size);
    const uint32_t turned = turnedBytes(field.type);
    // A short 00 01 becomes 01 00; units of one byte, as in texts, need no turning.
    if (table->BigEndian != block.order().bigEndian && turned > 1)
        for (uint32_t i = 0; i < field.size; i += turned)
            std::reverse(value + i, value + i + turned);
    return true;
}

// Lays out one group's directory as a run of bytes: count, entries, next offset, then the values
// in the order of the entries. A sub-directory is built by recursion and appended like a value.
// place is the offset of the run's first byte, and a nested call gets its own, so all offsets
// count from the same origin.
class Builder {
public:
    explicit Builder(const _tvk_exiftable& table) : m_table(table) {}

    // The directory, its values and the directories that it leads to; nothing when the group has no entries.
    std::vector<unsigned char> build(int group, uint32_t place) const
    {
        const std::vector<Item> items = collect(group);
        std::vector<unsigned char> built;
        if (items.empty())
            return built;
        // All entries are reserved first, zeroed, because add appends the values behind them.
        // Three entries take 2 + 36 + 4 = 42 bytes; the last four stay 0 and end the chain.
        built.resize(2 + 12 * items.size() + 4);
        m_order.put(&built[0], 2, uint32_t(items.size()));
        for (size_t i = 0; i < items.size(); ++i)
            add(items[i], 2 + 12 * i, place, built);
        return built;
    }

private:
    struct Item {
        uint16_t tag, type;
        uint32_t count, size;
        const unsigned char* value;
        int pointedGroup;  // of the directory that stands in place of a value
    };

    std::vector<Item> collect(int group) const
    {
        static const struct {
            int group;
            uint16_t tag;
            int pointedGroup;
        } subDirectories[] = {{tvkExifIfd0, ExifPhotoDirectory, tvkExifPhoto},
                              {tvkExifIfd0, ExifGpsDirectory, tvkExifGps},
                              {tvkExifPhoto, ExifInteropDirectory, ExifInterop}};
        std::vector<Item> items;
        // The check sees through to the next level: interoperability entries alone are enough for
        // a photo directory to be made, which then only leads to them.
        for (const auto& sub : subDirectories)
            if (sub.group == group && !collect(sub.pointedGroup).empty())
                items.push_back({sub.tag, ExifLong, 1, 4, nullptr, sub.pointedGroup});

        for (int i = 0; i < m_table.Count; ++i) {
            const _tvk_exifentry& entry = m_table.Entries[i];
            // In 64 bits the product cannot overflow. A count that is not positive gives 0, and
            // the entry is left out.
            const uint64_t size = entry.Count > 0 ? uint64_t(entry.Count) * exifTypeSize(entry.Type) : 0;
            // The bytes really present. An entry that claims more is left out rather than read
            // past its end.
            const uint64_t there = entry.Data ? std::max(entry.Length, 0) : int(sizeof entry.Value);
            if (entry.Group != group || !size || size > there || isOffset(entry.Tag))
                continue;
            items.push_back({entry.Tag, entry.Type, uint32_t(entry.Count), uint32_t(size),
                             entry.Data ? entry.Data : entry.Value, 0});
        }
        // TIFF wants ascending tags. The sort is stable, so of two entries with the same tag, the
        // one that came first in the table is kept.
        std::stable_sort(items.begin(), items.end(),
                         [](const Item& a, const Item& b) { return a.tag < b.tag; });
        const auto same = [](const Item& a, const Item& b) { return a.tag == b.tag; };
        items.erase(std::unique(items.begin(), items.end(), same), items.end());
        return items;
    }

    void add(const Item& item, size_t at, uint32_t place, std::vector<unsigned char>& built) const
    {
        m_order.put(&built[at], 2, item.tag);
        m_order.put(&built[at + 2], 2, item.type);
        m_order.put(&built[at + 4], 4, item.count);
        if (!item.pointedGroup && item.size <= 4) {
            // A shorter value fills the four bytes from the left; the rest stays zero.
            memcpy(&built[at + 8], item.value, item.size);
            return;
        }
        // Taken before anything is appended: with place 8 and 42 bytes built, the value starts at
        // 50.
        const uint32_t end = place + uint32_t(built.size());
        m_order.put(&built[at + 8], 4, end);
        if (item.pointedGroup) {
            const std::vector<unsigned char> directory = build(item.pointedGroup, end);
            built.insert(built.end(), directory.begin(), directory.end());
        } else {
            built.insert(built.end(), item.value, item.value + item.size);
        }
        // Offsets must be even, so a text of five bytes takes six.
        built.resize(built.size() + built.size() % 2);
    }

    const _tvk_exiftable& m_table;
    const ExifOrder m_order = {m_table.BigEndian};
};

// The limit of 32-bit file offsets and of the record's int sizes.
bool fits(const _tvk_exiftable& table, int64_t base)
{
    // Twelve bytes for the entry and one for padding after its value.
    const int64_t entryBytes = 12 + 1, directories = 100;
    int64_t size = directories;
    for (int i = 0; i < table.Count; ++i)
        size += entryBytes + table.Entries[i].Length;
    return base >= 0 && size <= INT_MAX && base + size <= UINT32_MAX;
}

}  // namespace

_tvk_exiftable* EXIFExtract(const _tvk_metadatentry* list, int byteOrder)
{
    if (!(list = firstExif(list)))
        return nullptr;
    const ExifBlock block(list);
    if (block.directories().empty())
        return nullptr;
    _tvk_exiftable* const table = static_cast<_tvk_exiftable*>(calloc(1, sizeof *table));
    if (!table)
        return nullptr;
    table->BigEndian = byteOrder != ExifTableLittleEndian;
    uint64_t size = 0;
    for (const ExifField& field : block.fields()) {
        if (!field.whole || field.group == ExifReduced || isOffset(field.tag))
            continue;
        // A small block whose values all point to the same bytes could exhaust the memory.
        size += field.size;
        // In a block of 1000 bytes, three fields of 900 that share their data come to 2700, over
        // the limit of 2000, and the whole extraction is given up.
        if (size > 2 * uint64_t(block.size()) || !addField(table, block, field)) {
            EXIFFree(table);
            return nullptr;
        }
    }
    return table;
}

void EXIFFree(_tvk_exiftable* table)
{
    if (!table)
        return;
    for (int i = 0; i < table->Count; ++i)
        free(table->Entries[i].Data);
    free(table->Entries);
    free(table);
}

_tvk_exifentry* MetadataExifEntryNew(_tvk_exiftable* table)
{
    // In a zeroed table Entries is null, for which realloc allocates. On failure the table and its
    // count remain unchanged.
    void* const entries = realloc(table->Entries, (size_t(table->Count) + 1) * sizeof *table->Entries);
    if (!entries)
        return nullptr;
    table->Entries = static_cast<_tvk_exifentry*>(entries);
    _tvk_exifentry* const added = table->Entries + table->Count++;
    *added = {};
    return added;
}

unsigned char* ExifBuildIFD(const _tvk_exiftable* table, int group, int64_t base, int* length)
{
    *length = 0;
    if (!fits(*table, base))
        return nullptr;
    const std::vector<unsigned char> built = Builder(*table).build(group, uint32_t(base) + 8);
    unsigned char* const answer = built.empty() ? nullptr : static_cast<unsigned char*>(malloc(built.size()));
    if (!answer)
        return nullptr;
    memcpy(answer, built.data(), built.size());
    *length = int(built.size());
    return answer;
}

_tvk_metadatentry* ExifBuild(const _tvk_exiftable* table)
{
    if (!fits(*table, 0))
        return nullptr;
    // 8 is the size of the TIFF header, which the directory follows directly.
    const std::vector<unsigned char> directory = Builder(*table).build(tvkExifIfd0, 8);
    if (directory.empty())
        return nullptr;
    const ExifOrder order = {table->BigEndian};
    std::vector<unsigned char> block = {'E', 'x', 'i', 'f', 0, 0, 'I', 'I', 0, 0, 0, 0, 0, 0};
    if (table->BigEndian)
        block[6] = block[7] = 'M';
    // Positions here include the six bytes before the TIFF structure: at 8 stands TIFF's number
    // 42, at 10 the offset of the first directory, which counts from position 6.
    order.put(&block[8], 2, 42);
    order.put(&block[10], 4, 8);
    block.insert(block.end(), directory.begin(), directory.end());

    _tvk_metadatentry* entry = nullptr;
    if (tvkMetadataGet(&entry, tvkMetaExif, true) && !tvkMetadataSet(entry, block.data(), int(block.size())))
        tvkFreeMetadata(&entry);
    return entry;
}
