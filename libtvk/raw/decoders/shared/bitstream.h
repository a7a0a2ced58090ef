// Huffman codes and differences in the bit stream of a camera raw file, the highest bit first.
#pragma once

#include <vector>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/raw/raw.h"

class HuffmanTable {
public:
    // An entry for each value of the next `width` bits, at most 16: length of the code << 8 | symbol, or 0
    // where no code begins like that.
    HuffmanTable(int width, std::vector<uint16_t> entries);
    // From one such entry for each code, in the order of the codes.
    static HuffmanTable ofCodes(int width, const std::vector<uint16_t>& codes);

    int width() const { return m_width; }
    uint16_t entry(uint32_t nextBits) const { return m_entries[nextBits]; }

private:
    friend class BitStream;
    static constexpr int quickWidth = 11;

    int m_width;
    std::vector<uint16_t> m_entries;
    // Fast path for short codes, small enough for the L1 cache: symbol << 8 | total bits of code and
    // difference. 0 means: use m_entries.
    uint16_t m_quick[1 << quickWidth];
};

// Builds a table from a JPEG-style definition: the number of codes of each length from 1 to 16, then their
// symbols. The reader advances past it. Throws if it is truncated.
HuffmanTable make_decoder_ref(ByteReader& definition);
HuffmanTable make_decoder(const uint8_t* definition, size_t size);

// Created by RAW::start_bits. Bits past the end read as 0; RAW::poll(bits) after each row detects that. It is
// cheap to copy, and hot loops run fastest on a local copy.
class BitStream {
public:
    BitStream(RAW& raw, const uint8_t* data, size_t size) : m_raw(&raw), m_bits(data, size) {}

    bool cut() const { return m_bits.cut(); }
    size_t bytesUsed() const { return size_t(m_bits.position() + 7) / 8; }

    // Reads `count` bits. Returns 0 unless count is from 1 to 25.
    uint32_t getbithuff(int count) { return count > 0 && count <= 25 ? m_bits.get(count) : 0; }
    // The symbol of the next code.
    int getbithuff(const HuffmanTable& table)
    {
        const int entry = table.m_entries[m_bits.peek(16) >> (16 - table.m_width)];
        if (entry == 0)
            m_raw->derror();
        m_bits.skip(entry >> 8);
        return entry & 0xFF;
    }

    // A difference of `length` bits, as JPEG stores it: negative when its first bit is 0.
    static int signedDifference(uint32_t bits, int length)
    {
        const int all = (1 << length) - 1, value = int(bits) & all;
        return value - (all & (value - (1 << length >> 1)) >> 31);
    }
    int difference(int length) { return signedDifference(getbithuff(length), length); }
    // A code for the length, and the difference.
    int ljpeg_diff(const HuffmanTable& table, int longest = 16)
    {
        const uint32_t next = m_bits.peek(32);
        const int quick = table.m_quick[next >> (32 - HuffmanTable::quickWidth)];
        if (__builtin_expect(quick == 0, 0))
            return rareDifference(getbithuff(table), longest);
        const int both = quick & 0xFF;
        m_bits.skip(both);
        return signedDifference(next >> (32 - both), quick >> 8);
    }

private:
    int rareDifference(int length, int longest)
    {
        RAW::require(length <= longest, "The sensor data are damaged");
        const bool firstDng = m_raw->dng_version != 0 && m_raw->dng_version < 0x01010000;
        return length == 16 && !firstDng ? -32768 : difference(length);
    }

    RAW* m_raw;
    MsbBitReader m_bits;
};
