// Sony's three formats: enciphered words (SRF), columns of differences (the first ARW), and blocks of 16
// cells in 16 bytes.
#include "libtvk/core/fast.h"
#include "libtvk/raw/decoders/makers/sonycipher.h"
#include "libtvk/raw/decoders/shared/bitstream.h"

namespace {

const int blockBytes = 16, largestLevel = 0x7FF;

// The key for the sensor data is itself encrypted, with a key that is stored in the clear.
uint32_t readCellKey(RAW& raw)
{
    const int64_t keyTable = 200896, keyBlock = 164600;
    raw.seek(keyTable);
    raw.seek(keyTable + 4 * raw.get1());
    SonyCipher cipher(raw.get4());
    uint8_t block[40];
    raw.seek(keyBlock);
    raw.read_bytes(block, sizeof block);
    cipher.sony_decrypt(block, sizeof block / 4);
    return ByteReader(block, sizeof block).at(22).le32();
}

template <bool littleEndian>
inline uint32_t wordAt(const uint8_t* bytes)
{
    return littleEndian ? bytes[0] | bytes[1] << 8 : bytes[0] << 8 | bytes[1];
}

// A block stores the largest and the smallest of its 16 levels with their positions, and the others as 7-bit
// steps above the smallest. It covers every second cell. If the two positions are equal, a fifteenth step is
// read from just after the block.
template <bool littleEndian>
inline void decodeBlock(const uint8_t* block, const uint16_t* levels, uint16_t* cells)
{
    const uint32_t first = wordAt<littleEndian>(block), second = wordAt<littleEndian>(block + 2);
    const uint32_t head = littleEndian ? first | second << 16 : first << 16 | second;
    const int largest = head & largestLevel, smallest = head >> 11 & largestLevel;
    const int largestPlace = head >> 22 & 15, smallestPlace = head >> 26 & 15;
    const int range = largest - smallest;
    const int shift = (range >= 128) + (range >= 256) + (range >= 512) + (range >= 1024);

    // The positions of the steps, four bits each: 0 to 15 without those of the largest and the smallest.
    uint64_t places = 0xFEDCBA9876543210;
    const auto takeOut = [&](int place) {
        const uint64_t before = (uint64_t(1) << 4 * place) - 1;
        places = (places & before) | (places >> 4 & ~before);
    };
    const auto putStep = [&](int index) {
        const int bit = 30 + 7 * index, step = wordAt<littleEndian>(block + bit / 8) >> bit % 8 & 0x7F;
        cells[2 * (places >> 4 * index & 15)] = levels[(step << shift) + smallest];
    };
    takeOut(std::max(largestPlace, smallestPlace));
    if (largestPlace != smallestPlace)
        takeOut(std::min(largestPlace, smallestPlace));
    else
        putStep(14);
#pragma GCC unroll 14
    for (int index = 0; index < 14; ++index)
        putStep(index);
    cells[2 * smallestPlace] = levels[smallest];
    cells[2 * largestPlace] = levels[largest];
}

// 32 columns are two blocks, the even columns first.
TVK_FAST void decodeBlockRow(const uint8_t* bytes, bool littleEndian, const uint16_t* levels, uint16_t* cells,
                             int columns)
{
    for (int col = 0; col + 30 < columns; col += col & 1 ? 31 : 1, bytes += blockBytes)
        if (littleEndian)
            decodeBlock<true>(bytes, levels, cells + col);
        else
            decodeBlock<false>(bytes, levels, cells + col);
}

}  // namespace

SonyCipher::SonyCipher(uint32_t key)
{
    for (int i = 0; i < 4; ++i)
        m_pad[i] = key = key * 48828125 + 1;
    m_pad[3] = m_pad[3] << 1 | (m_pad[0] ^ m_pad[2]) >> 31;
    for (int i = 4; i < 127; ++i)
        m_pad[i] = (m_pad[i - 4] ^ m_pad[i - 2]) << 1 | (m_pad[i - 3] ^ m_pad[i - 1]) >> 31;
}

void SonyCipher::sony_decrypt(void* data, size_t words)
{
    for (auto* bytes = static_cast<uint8_t*>(data); words > 0; --words, ++m_index) {
        const uint32_t key = m_pad[m_index & 127] = m_pad[(m_index + 1) & 127] ^ m_pad[(m_index + 65) & 127];
        for (const int shift : {24, 16, 8, 0})
            *bytes++ ^= uint8_t(key >> shift);
    }
}

void RAW::sony_load_raw()
{
    maximum = 0x3FF0;
    masked_area = MaskedArea::Sides;
    byte_order = bigEndian;
    SonyCipher cipher(readCellKey(*this));
    poll();
    seek(data_offset);
    std::vector<uint8_t> bytes(2 * size_t(raw_width));
    for (int row = 0; row < raw_height; ++row) {
        read_bytes(bytes.data(), bytes.size());
        cipher.sony_decrypt(bytes.data(), bytes.size() / 4);
        for (int col = 0; col < raw_width; ++col)
            data_errors += (raw_row(row)[col] = sget2(&bytes[2 * col])) > 0x3FFF;
        poll();
    }
}

// From the right to the left, in each column the even rows and then the odd ones.
void RAW::sony_arw_load_raw()
{
    const HuffmanTable table =
        HuffmanTable::ofCodes(15, {0x0F11, 0x0F10, 0x0E0F, 0x0D0E, 0x0C0D, 0x0B0C, 0x0A0B, 0x090A, 0x0809,
                                   0x0708, 0x0607, 0x0506, 0x0405, 0x0304, 0x0303, 0x0300, 0x0202, 0x0201});
    const int fields = raw_height & 1 ? 1 : 2, shownRows = std::min(top_margin + height, raw_height);
    // Columns are gathered into bands: stored one by one, each cell would miss the cache.
    const int bandWidth = 32;
    std::vector<uint16_t> band(size_t(raw_height) * bandWidth);
    BitStream bits = start_bits();
    uint32_t sum = 0;
    for (int end = raw_width; end > 0; end -= bandWidth) {
        const int columns = std::min(end, bandWidth);
        int errors = 0;
        for (int col = columns - 1; col >= 0; --col) {
            for (int field = 0; field < fields; ++field) {
                for (int row = field; row < raw_height; row += 2) {
                    sum += uint32_t(bits.ljpeg_diff(table, 17));
                    errors += sum > 0xFFF;
                    band[row * bandWidth + col] = uint16_t(sum);
                }
            }
        }
        for (int row = 0; row < shownRows; ++row)
            std::copy_n(&band[row * bandWidth], columns, raw_row(row) + end - columns);
        data_errors += errors;
        poll(bits);
    }
    require(fields == 2);
}

void RAW::sony_arw2_load_raw()
{
    uint16_t levels[2 * (largestLevel + 1)];  // a step may lead beyond the largest
    for (int level = 0; level < int(std::size(levels)); ++level)
        levels[level] = curve[2 * std::min(level, largestLevel)];
    std::vector<uint8_t> bytes(size_t(raw_width) + 2);
    for (int row = 0; row < std::min(top_margin + height, raw_height); ++row) {
        read_bytes(bytes.data(), size_t(raw_width));
        decodeBlockRow(bytes.data(), byte_order == littleEndian, levels, raw_row(row), raw_width);
        poll();
    }
}
