#pragma once

#include <endian.h>

#include "libtvk/core/io/bytewriter.h"

// Writes codes of any length, most significant bit first.
class BitWriter {
public:
    // count: up to 32; the other bits are 0.
    void put(uint32_t bits, int count)
    {
        m_bits = m_bits << count | bits;
        m_count += count;
        if (m_count < 32)
            return;
        m_count -= 32;
        const uint32_t word = htobe32(uint32_t(m_bits >> m_count));
        m_bytes.put(&word, sizeof word);
    }
    // Fills the last byte with zeros.
    void finish()
    {
        for (; m_count > 0; m_count -= 8)
            m_bytes.u8(int(m_count < 8 ? m_bits << (8 - m_count) : m_bits >> (m_count - 8)));
        m_count = 0;
    }
    // The bytes that are complete.
    ByteWriter& bytes() { return m_bytes; }

private:
    ByteWriter m_bytes;
    uint64_t m_bits = 0;
    int m_count = 0;
};
