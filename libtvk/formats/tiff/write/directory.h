// Builds a TIFF directory, with the values that its entries point to.
#pragma once

#include <map>
#include <memory>

#include "libtvk/core/exif/walk.h"

class TiffDirectoryWriter {
public:
    typedef std::vector<unsigned char> Bytes;

    // These replace an existing entry with the same tag.
    void set(int tag, ExifType type, const std::vector<uint32_t>& values);
    void set(int tag, ExifType type, const void* data, size_t size);
    // An entry for data that have been written elsewhere in the file.
    void setPlace(int tag, ExifType type, uint32_t size, uint32_t place);
    // Does nothing if the tag exists already or the entry has no value.
    void add(const _tvk_exifentry& entry);
    // Adds one group of the table as a sub-directory, unless the group is empty.
    void addGroup(int tag, const std::shared_ptr<const _tvk_exiftable>& table, int group);
    // Makes the EXIF sub-directory's maker note entry, a four-byte placeholder, point to this place in the
    // file.
    void setMakerNote(uint32_t size, uint32_t place) { m_makerNote = {size, place}; }

    // The directory's bytes, for this file offset. Their count depends only on the sizes of the values.
    Bytes build(uint32_t place) const;
    // The position of the link to the next directory in those bytes.
    size_t nextPlace() const { return 2 + 12 * m_entries.size(); }

private:
    struct Entry {
        ExifType type;
        uint32_t count;
        Bytes value;
        std::shared_ptr<const _tvk_exiftable> table;  // set for a sub-directory, instead of `value`
        int group;
    };

    void leadToMakerNote(unsigned char* group) const;

    std::map<int, Entry> m_entries;
    struct {
        uint32_t size, place;
    } m_makerNote = {};
};
