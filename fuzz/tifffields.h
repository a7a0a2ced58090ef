// The numbers in the first directory of a TIFF file. They must fit each other, such as a coding and a depth,
// and each may be right by itself, which random bytes seldom are.
#pragma once

#include <algorithm>
#include <cstring>

#include "libtvk/core/exif/walk.h"

class TiffFields {
public:
    // There are none in any other file.
    TiffFields(uint8_t* data, size_t size) : m_order{size > 0 && *data == 'M'}
    {
        const size_t header = 8;
        if (size < header || (memcmp(data, "II*", 4) && memcmp(data, "MM\0*", 4)))
            return;
        const size_t directory = m_order.get(data + 4, 4);
        if (directory > size || size - directory < 2)
            return;
        m_entries = data + directory + 2;
        m_count = std::min<size_t>(m_order.get(data + directory, 2), (size - directory - 2) / entrySize);
    }

    size_t count() const { return m_count; }
    int tag(size_t index) const { return int(m_order.get(m_entries + index * entrySize, 2)); }
    void set(size_t index, uint32_t number)
    {
        uint8_t* const entry = m_entries + index * entrySize;
        m_order.put(entry + 2, 2, ExifShort);
        m_order.put(entry + 4, 4, 1);
        m_order.put(entry + 8, 2, number);
    }

private:
    static const size_t entrySize = 12;
    ExifOrder m_order;
    uint8_t* m_entries = nullptr;
    size_t m_count = 0;
};
