// A bit stream that is stored in words of one to four bytes, each used from its highest bit down.
#pragma once

#include <endian.h>

#include "libtvk/raw/decoders/shared/bitstream.h"

// Begins at the input's position and does not advance the input. A word is fetched only when its first bit is
// needed, which some formats rely on. Bits past the end read as 0.
class WordBits {
public:
    WordBits(const RAW& raw, int wordBytes, bool littleEndian)
        : m_data(raw.input->data()),
          m_size(raw.input->left()),
          m_wordBytes(wordBytes),
          m_littleEndian(littleEndian)
    {
    }
    // Words of 32 bits in the file's byte order.
    explicit WordBits(const RAW& raw) : WordBits(raw, 4, raw.byte_order == RAW::littleEndian) {}

    // 0 to 31 bits.
    uint32_t ph1_bithuff(int count)
    {
        const uint32_t bits = peek(count);
        m_count -= count;
        return bits;
    }
    // The symbol of the next code.
    int ph1_bithuff(const HuffmanTable& table)
    {
        const int entry = table.entry(peek(table.width()));
        m_count -= entry >> 8;
        return entry & 0xFF;
    }
    // In two's complement.
    int signedBits(int count)
    {
        const int64_t sign = int64_t(1) << count >> 1;
        return int((ph1_bithuff(count) ^ sign) - sign);
    }
    void skip(int count) { m_count -= count; }  // count may be as low as -7
    // A byte that lies between the words.
    int takeByte() { return m_next++ < m_size ? m_data[m_next - 1] : 0; }

    size_t bytesFetched() const { return m_next; }
    // True if a bit past the end of the file has been consumed. A truncated little-endian word lacks its
    // first bits.
    bool cut() const
    {
        return m_next > m_size && (m_littleEndian ? m_count < 8 * m_wordBytes || m_next - m_size > 4
                                                  : int64_t(m_next - m_size) * 8 > m_count);
    }

private:
    uint32_t peek(int count)
    {
        while (m_count < count)
            fetch();
        return uint32_t(m_bits >> (m_count - count)) & ((1u << count) - 1);
    }
    void fetch()
    {
        uint32_t word = 0;
        if (__builtin_expect(m_next + sizeof word <= m_size, true))
            memcpy(&word, m_data + m_next, sizeof word);
        else
            word = lastBytes(m_data, m_next, m_size);
        const int unused = 32 - 8 * m_wordBytes;
        word = (m_littleEndian ? le32toh(word) << unused : be32toh(word)) >> unused;
        m_bits = m_bits << (8 * m_wordBytes) | word;
        m_count += 8 * m_wordBytes;
        m_next += size_t(m_wordBytes);
    }
    __attribute__((noinline, pure)) static uint32_t lastBytes(const uint8_t* data, size_t from, size_t size)
    {
        uint32_t word = 0;
        if (from < size)
            memcpy(&word, data + from, size - from);
        return word;
    }

    const uint8_t* m_data;
    size_t m_size;
    int m_wordBytes;
    bool m_littleEndian;
    size_t m_next = 0;
    uint64_t m_bits = 0;  // the lowest m_count bits are unread
    int m_count = 0;
};
