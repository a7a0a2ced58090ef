// The three generations of Samsung's compression.
#include "libtvk/raw/decoders/shared/pairrows.h"
#include "libtvk/raw/decoders/shared/wordbits.h"

namespace {

const char* const damaged = "The sensor data are damaged";
const int blockCells = 16;

int firstLength(int row)
{
    return row < 2 ? 7 : 4;
}

int checkedLength(int length)
{
    RAW::require(length >= 0 && length < 32, damaged);
    return length;
}

// A two-bit code keeps the value, adds the step, subtracts it, or announces a new value of `width` bits.
int changed(WordBits& bits, uint32_t change, int before, int step, int width)
{
    return change == 3 ? int(bits.ph1_bithuff(width)) : before + step * ((change == 1) - (change == 2));
}

// A block is predicted from the rows above or from the end of the previous block. Each half of its even and
// of its odd cells has its own bit length for the differences.
void decodeFirstKindRow(RAW& raw, int row)
{
    WordBits bits(raw);
    int lengths[4];
    std::fill_n(lengths, 4, firstLength(row));
    for (int left = 0; left < raw.raw_width; left += blockCells) {
        uint16_t* const cells = raw.raw_row(row) + left;
        const bool vertical = bits.ph1_bithuff(1);
        RAW::require(!vertical || row >= 2, damaged);
        const uint32_t changes = bits.ph1_bithuff(8);
        for (int i = 0; i < 4; ++i)
            lengths[i] = checkedLength(changed(bits, changes >> (6 - 2 * i) & 3, lengths[i], 1, 4));
        for (const int parity : {0, 1}) {
            const int before = left > 0 ? cells[parity - 2] : 128, up = (1 + parity) * raw.raw_width;
            for (int i = parity; i < blockCells; i += 2)
                cells[i] = uint16_t((vertical ? cells[i - up] : before) +
                                    bits.signedBits(lengths[2 * parity + i / 8]));
        }
    }
    raw.ran_out |= bits.cut();
}

// The third generation. A block has a direction from which it is predicted, and a step for its differences.
class DirectedRows {
public:
    explicit DirectedRows(RAW& raw) : m_raw(raw)
    {
        raw.skip(9);
        m_options = raw.get1();
        raw.skip(2);
        m_firstLevel = raw.get2();
    }

    void decode(int row)
    {
        m_raw.skip((m_raw.data_offset - m_raw.tell()) & 15);
        WordBits bits(m_raw);
        m_scale = 0;
        m_direction = fromTheLeft;
        for (auto& lengths : m_lastLengths)
            lengths[0] = lengths[1] = firstLength(row);
        for (int left = 0; left + blockCells <= m_raw.raw_width; left += blockCells) {
            if (!(m_options & NoScale) && left % 64 == 0)
                m_scale = changed(bits, bits.ph1_bithuff(2), m_scale, -2, 12);
            if (m_options & TwoDirections)
                m_direction = bits.ph1_bithuff(1) ? fromAbove : fromTheLeft;
            else if (!bits.ph1_bithuff(1))
                m_direction = int(bits.ph1_bithuff(3));
            if (m_options & AlwaysLengths || !bits.ph1_bithuff(1))
                readLengths(bits, row);
            decodeCells(bits, row, left);
        }
        m_raw.ran_out |= bits.cut();
        m_raw.skip(int64_t(bits.bytesFetched()));
    }

private:
    enum Option { AlwaysLengths = 1, TwoDirections = 2, NoScale = 4 };
    static constexpr int fromAbove = 3, fromTheLeft = 7;

    void readLengths(WordBits& bits, int row)
    {
        const uint32_t changes = bits.ph1_bithuff(8);
        for (int i = 0; i < 4; ++i) {
            int* const last = m_lastLengths[(2 * (row & 1) + (i & 1)) % 3];
            m_lengths[i] = checkedLength(changed(bits, changes >> (6 - 2 * i) & 3, last[0], 1, 4));
            last[0] = last[1];
            last[1] = m_lengths[i];
        }
    }

    // The greens come first. They are predicted from one row up, the other colours from two rows up.
    void decodeCells(WordBits& bits, int row, int left)
    {
        static const int reaches[7][2] = {{-4, -4}, {-2, -2}, {-2, 0}, {0, 0}, {0, 2}, {2, 2}, {4, 4}};
        uint16_t* const cells = m_raw.raw_row(row) + left;
        const bool sideways = m_direction == fromTheLeft || row < 2;
        const int* const reach = reaches[sideways ? fromAbove : m_direction];
        RAW::require(row > 2 || left + reach[0] >= 0, damaged);
        for (const int half : {0, 1}) {
            const int parity = half ^ (row & 1), before = left > 0 ? cells[parity - 2] : m_firstLevel;
            const int up = half ? -2 * m_raw.raw_width : 1 - 2 * parity - m_raw.raw_width;
            for (int i = 0; i < 8; ++i) {
                uint16_t* const cell = cells + 2 * i + parity;
                const int expected = sideways ? before : (cell[up + reach[0]] + cell[up + reach[1]] + 1) >> 1;
                const int64_t difference = bits.signedBits(m_lengths[2 * half + i / 4]);
                *cell = uint16_t(expected + difference * (2 * m_scale + 1) + m_scale);
            }
        }
    }

    RAW& m_raw;
    int m_options, m_firstLevel;
    int m_scale = 0, m_direction = fromTheLeft;
    int m_lengths[4] = {};  // of four cells each
    int m_lastLengths[3][2] = {};
};

}  // namespace

void RAW::samsung_load_raw()
{
    require(raw_width >= blockCells);  // a partial last block then spills only into the next row
    byte_order = littleEndian;
    for (int row = 0; row < raw_height; ++row) {
        seek(strip_offset + 4 * row);
        seek(data_offset + get4());
        decodeFirstKindRow(*this, row);
        poll();
    }
    for (int row = 0; row + 1 < raw_height; row += 2)
        for (int col = 0; col + 1 < raw_width; col += 2)
            std::swap(raw_row(row)[col + 1], raw_row(row + 1)[col]);
}

void RAW::samsung2_load_raw()
{
    decodePairRows(*this, HuffmanTable::ofCodes(10, {0x304, 0x307, 0x206, 0x205, 0x403, 0x600, 0x709, 0x80A,
                                                     0x90B, 0xA0C, 0xA0D, 0x501, 0x408, 0x402}));
}

void RAW::samsung3_load_raw()
{
    byte_order = littleEndian;
    DirectedRows rows(*this);
    for (int row = 0; row < raw_height; ++row) {
        rows.decode(row);
        poll();
    }
}
