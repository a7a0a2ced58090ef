// Panasonic's compressed files: 14 cells in a packet of 16 bytes, 1024 packets in a block.
#include "libtvk/core/fast.h"
#include "libtvk/raw/raw.h"

namespace {

const int blockBytes = 0x4000, packetBytes = 16, packetCells = 14;

// Blocks are stored rotated: first the bytes from offset decoder_flags on, then those before it.
struct Block {
    RAW& raw;
    int firstMissing = blockBytes;  // less if the file ends inside the block
    uint8_t bytes[blockBytes + 1] = {};

    void readNext()
    {
        raw.ran_out |= firstMissing < blockBytes;
        const int turn = int(raw.decoder_flags), there = int(std::min<size_t>(raw.input->left(), blockBytes));
        if (there < blockBytes)
            firstMissing = turn == 0 ? there : std::max(there - (blockBytes - turn), 0);
        raw.input->copy(bytes + turn, size_t(blockBytes - turn));
        raw.input->copy(bytes, size_t(turn));
    }
};

// A packet is one little-endian number that is used from its highest bit down.
class PacketBits {
public:
    explicit PacketBits(Block& block) : m_block(&block) {}

    // Up to 8 bits.
    int pana_bits(int count)
    {
        if (__builtin_expect(m_left == 0, false))
            m_block->readNext();
        m_left = (m_left - count) & (8 * blockBytes - 1);
        const uint8_t* const at = m_block->bytes + (m_left >> 3 ^ (blockBytes - packetBytes));
        return (at[0] | at[1] << 8) >> (m_left & 7) & ((1 << count) - 1);
    }
    bool cut() const
    {
        const int packetsBegun = (blockBytes - m_left / 8 + packetBytes - 1) / packetBytes;
        return packetsBegun * packetBytes > m_block->firstMissing;
    }

private:
    Block* m_block;
    int m_left = 0;  // unread bits in the block
};

// Each of the two colours begins with a whole level of 12 bits, unless that is nearly 0. Steps of 8 bits
// follow, scaled by a shift that changes every third cell.
__attribute__((always_inline)) inline void decodePacket(PacketBits& bits, int& shift, uint16_t* cells,
                                                        int count)
{
    int levels[2] = {};
    bool begun[2] = {};
#pragma GCC unroll 14
    for (int i = 0; i < count; ++i) {
        if (i % 3 == 2)
            shift = 4 >> (3 - bits.pana_bits(2));
        int& level = levels[i & 1];
        const int step = bits.pana_bits(8);
        if (!begun[i & 1]) {
            begun[i & 1] = step != 0;
            if (step != 0 || i >= packetCells - 2)
                level = step << 4 | bits.pana_bits(4);
        } else if (step != 0) {
            level -= 0x80 << shift;
            const int startsAnew = (level | (3 - shift)) >> 31;  // below 0, or at the largest shift
            level = (level & ~(startsAnew & -(1 << shift))) + (step << shift);
        }
        cells[i] = uint16_t(level);
    }
}

TVK_FAST void decodeRow(PacketBits& stream, int& lastShift, uint16_t* cells, int columns)
{
    PacketBits bits = stream;
    int shift = lastShift, col = 0;
    for (; col + packetCells <= columns; col += packetCells)
        decodePacket(bits, shift, cells + col, packetCells);
    decodePacket(bits, shift, cells + col, columns - col);
    stream = bits;
    lastShift = shift;
}

}  // namespace

void RAW::panasonic_load_raw()
{
    require(decoder_flags <= blockBytes);
    Block block = {*this};
    PacketBits bits(block);
    int shift = 0;
    for (int row = 0; row < std::min(top_margin + height, raw_height); ++row) {
        decodeRow(bits, shift, raw_row(row), raw_width);
        count_errors(raw_row(row), std::min(width, raw_width), 4098);
        ran_out |= bits.cut();
        poll();
    }
}
