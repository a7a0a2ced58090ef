// A directory to be written, with the values that it leads to.
#pragma once

#include <map>
#include <memory>

#include "libtvk/core/exif/walk.h"

class TiffDirectoryWriter {
public:
    typedef std::vector<unsigned char> Bytes;

    // Each replaces the tag that is there.
    void set(int tag, ExifType type, const std::vector<uint32_t>& values);
    void set(int tag, ExifType type, const void* data, size_t size);
    // Data that lie elsewhere in the file.
    void setPlace(int tag, ExifType type, uint32_t size, uint32_t place);
    // Keeps a tag that is there; leaves out one without a value.
    void add(const _tvk_exifentry& entry);
    // One group of the table as a directory of its own, unless it has no values.
    void addGroup(int tag, const std::shared_ptr<const _tvk_exiftable>& table, int group);
    // The entry of the maker note in such a directory, which has a value of four bytes, leads here instead.
    void setMakerNote(uint32_t size, uint32_t place) { m_makerNote = {size, place}; }

    // The directory for this place in the file. Its size depends on nothing but the sizes of the values.
    Bytes build(uint32_t place) const;
    // Where the offset of the next directory stands in it.
    size_t nextPlace() const { return 2 + 12 * m_entries.size(); }

private:
    struct Entry {
        ExifType type;
        uint32_t count;
        Bytes value;
        std::shared_ptr<const _tvk_exiftable> table;  // its group stands in place of a value
        int group;
    };

    void leadToMakerNote(unsigned char* group) const;

    std::map<int, Entry> m_entries;
    struct {
        uint32_t size, place;
    } m_makerNote = {};
};
