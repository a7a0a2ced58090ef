// One directory of a TIFF file. Values are read when they are asked for, and never from beyond the file's
// end.
#pragma once

#include "libtvk/core/exif/walk.h"
#include "libtvk/core/module.h"

struct TiffField {
    uint16_t tag, type;
    uint32_t count;
    unsigned char value[4];  // as in the file: the data, or their offset when they take more than four bytes

    uint64_t size() const { return uint64_t(count) * exifTypeSize(type); }
};

class TiffDirectory {
public:
    TiffDirectory(_tvk_iostream_* stream, bool bigEndian) : m_stream(stream), m_order{bigEndian} {}

    // tvkReadError when the directory is damaged or truncated. The fields that could be read are kept.
    short read(uint32_t place);

    const std::vector<TiffField>& fields() const { return m_fields; }
    const TiffField* find(int tag) const;  // null when absent
    // The first value, or `otherwise` when the tag is absent or does not hold integers.
    uint32_t number(int tag, uint32_t otherwise) const;
    // Up to `most` integer values.
    std::vector<uint32_t> numbers(int tag, size_t most) const;
    double ratio(int tag, size_t index = 0) const;  // 0 when absent
    // The value's raw bytes; empty when the file does not hold all of them.
    std::vector<unsigned char> data(const TiffField& field) const;
    std::vector<unsigned char> data(int tag) const;

    bool bigEndian() const { return m_order.bigEndian; }

private:
    std::vector<unsigned char> data(const TiffField& field, uint64_t size) const;

    _tvk_iostream_* m_stream;
    ExifOrder m_order;
    std::vector<TiffField> m_fields;
};
