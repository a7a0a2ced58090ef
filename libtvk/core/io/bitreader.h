// Numbers and codes of any bit length from bytes in memory.
#pragma once

#include <endian.h>

#include "libtvk/core/io/bytereader.h"

enum class BitOrder {
    MsbFirst,  // each byte is used from its highest bit down; the first bit read is a number's highest
    LsbFirst,  // each byte is used from its lowest bit up; the first bit read is a number's lowest
};

// Past the end everything reads as 0. Peeking there does no harm: cut() is true only once such a bit has
// been used, so a whole row needs one test. The bytes must outlive the reader; stuffed bytes (JPEG) are
// removed before.
//
// A count is 0 to 32. In a hot loop keep the reader in a local variable, where it stays in registers.
template <BitOrder order>
class BitReader {
public:
    BitReader(const void* data, size_t size) : m_data(static_cast<const uint8_t*>(data)), m_size(size) {}
    // Reads the remaining bytes of `in`, without advancing it.
    explicit BitReader(const ByteReader& in) : BitReader(in.data(), in.left()) {}
    explicit BitReader(ByteReader&&) = delete;

    uint32_t peek(int count)
    {
        if (m_count < count)
            refill();
        if constexpr (order == BitOrder::MsbFirst)
            return uint32_t(m_bits >> 32 >> (32 - count));
        else
            return uint32_t(m_bits & ((uint64_t(1) << count) - 1));
    }
    void skip(int count)
    {
        if (m_count < count)
            refill();
        drop(count);
    }
    uint32_t get(int count)
    {
        const uint32_t bits = peek(count);
        drop(count);
        return bits;
    }
    void skipToByte() { skip(m_count & 7); }

    // Positions and sizes are in bits.
    int64_t position() const { return int64_t(m_next) * 8 - m_count; }
    int64_t left() const { return int64_t(m_size) * 8 - position(); }  // negative when cut
    void seek(uint64_t position)
    {
        m_next = size_t(position / 8 <= m_size ? position / 8 : m_size + 1);
        m_bits = 0;
        m_count = 0;
        skip(int(position % 8));
    }

    bool cut() const { return m_next > m_size && left() < 0; }

private:
    void drop(int count)
    {
        m_bits = order == BitOrder::MsbFirst ? m_bits << count : m_bits >> count;
        m_count -= count;
    }
    // Tops the buffer up to at least 56 bits. A byte that fits only in part is loaded again next time.
    void refill()
    {
        uint64_t word = 0;
        if (__builtin_expect(m_next + sizeof word <= m_size, true))
            memcpy(&word, m_data + m_next, sizeof word);
        else
            word = lastBytes(m_data, m_next, m_size);
        m_bits |= order == BitOrder::MsbFirst ? be64toh(word) >> m_count : le64toh(word) << m_count;
        m_next += size_t(63 - m_count) / 8;
        m_count |= 56;
    }
    __attribute__((noinline, pure)) static uint64_t lastBytes(const uint8_t* data, size_t from, size_t size)
    {
        uint64_t word = 0;
        if (from < size)
            memcpy(&word, data + from, size - from);
        return word;
    }

    const uint8_t* m_data;
    size_t m_size;
    size_t m_next = 0;  // first byte that m_count does not include; may lie past the end
    uint64_t m_bits = 0;
    int m_count = 0;
};

using MsbBitReader = BitReader<BitOrder::MsbFirst>;
using LsbBitReader = BitReader<BitOrder::LsbFirst>;
