/*
 * Collects bytes in a vector whose size is the room available, while m_used counts the bytes
 * written. Numbers are split into u8 calls, which makes their order independent of the machine;
 * blocks go through more.
 */
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

struct _tvk_iostream_;

// A header or a coded row, put together in memory and written with one call.
class ByteWriter {
public:
    void u8(int value)
    {
        if (m_used == m_bytes.size())
            grow(1);
        m_bytes[m_used++] = uint8_t(value);
    }
    void le16(int value)
    {
        u8(value);
        u8(value >> 8);
    }
    void be16(int value)
    {
        u8(value >> 8);
        u8(value);
    }
    void le32(uint32_t value)
    {
        le16(int(value & 0xFFFF));
        le16(int(value >> 16));
    }
    void be32(uint32_t value)
    {
        be16(int(value >> 16));
        be16(int(value & 0xFFFF));
    }
    // The data must not lie in this writer's own buffer, which may move when it grows.
    void put(const void* data, size_t size)
    {
        if (size > 0)
            memcpy(more(size), data, size);
    }
    void fill(uint8_t value, size_t count)
    {
        if (count > 0)
            memset(more(count), value, count);
    }

    size_t size() const { return m_used; }
    const uint8_t* data() const { return m_bytes.data(); }

    // Empties the writer. Write errors are reported by tvkStreamClose.
    void writeTo(_tvk_iostream_* stream);

private:
    // At least doubles the room: 256 full bytes and 1 more give 512, but 1000 more give 1256.
    void grow(size_t size);
    // A size of 0 could index one past the vector, so callers test for it first.
    uint8_t* more(size_t size)
    {
        if (size > m_bytes.size() - m_used)
            grow(size);
        m_used += size;
        return &m_bytes[m_used - size];
    }

    std::vector<uint8_t> m_bytes;
    size_t m_used = 0;
};
