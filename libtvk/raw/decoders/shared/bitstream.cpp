/*
 * Spreads Huffman codes over lookup tables that BitStream indexes with the next bits of the
 * stream. A JPEG-style definition first becomes a list of codes, the list becomes one entry for
 * each bit pattern, and the constructor derives the quick table from those.
 */
#include "libtvk/raw/decoders/shared/bitstream.h"

HuffmanTable::HuffmanTable(int width, std::vector<uint16_t> entries)
    : m_width(width), m_entries(std::move(entries))
{
    m_entries.resize(size_t(1) << width);
    for (uint32_t start = 0; start < std::size(m_quick); ++start) {
        const int entry = m_entries[start << (16 - quickWidth) >> (16 - width)];
        const int length = entry >> 8, symbol = entry & 0xFF;
        // Symbols below 16 keep code and difference within 11 + 15 = 26 bits, so a single peek of
        // 32 bits holds both.
        const bool quick = length > 0 && length <= quickWidth && symbol < 16;
        m_quick[start] = quick ? uint16_t(symbol << 8 | (length + symbol)) : 0;
    }
}

HuffmanTable HuffmanTable::ofCodes(int width, const std::vector<uint16_t>& codes)
{
    const size_t size = size_t(1) << width;
    std::vector<uint16_t> entries;
    entries.reserve(size);
    // In a table of width 10, a code of length 3 fills 1024 >> 3 = 128 entries. The limit stops
    // codes that claim more than the table holds.
    for (const uint16_t code : codes)
        entries.resize(std::min(entries.size() + (size >> (code >> 8)), size), code);
    return HuffmanTable(width, std::move(entries));
}

HuffmanTable make_decoder_ref(ByteReader& definition)
{
    uint8_t counts[17] = {};
    definition.copy(counts + 1, 16);
    int width = 16;
    while (width > 0 && counts[width] == 0)
        --width;

    std::vector<uint16_t> codes;
    for (int length = 1; length <= width; ++length)
        for (int n = 0; n < counts[length]; ++n)
            codes.push_back(uint16_t(length << 8 | definition.u8()));
    RAW::require(!definition.cut(), "A code table of the sensor data is damaged");
    return HuffmanTable::ofCodes(width, codes);
}

HuffmanTable make_decoder(const uint8_t* definition, size_t size)
{
    ByteReader bytes(definition, size);
    return make_decoder_ref(bytes);
}
