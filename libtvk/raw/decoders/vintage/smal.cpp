// The SMaL sensors of credit-card cameras: differences of bytes in an adaptive range code.
#include <climits>

#include "libtvk/raw/decoders/shared/bitstream.h"

namespace {

const char* const damaged = "The sensor data are damaged";

// Symbol probabilities, in 64ths. The symbols take turns giving up probability to those that occur.
class Model {
public:
    // Symbol i covers the places from m_bounds[i + 1] up to, but not including, m_bounds[i]. Eight
    // symbols start with bounds of 63, 55, 47 and so on to 7 and 0. The number of symbols must be
    // a power of two, because m_last also serves as a mask.
    explicit Model(int symbols) : m_last(symbols - 1), m_giver(m_last)
    {
        for (int i = 0; i < symbols; ++i)
            m_bounds[i] = uint8_t(63 - 64 / symbols * i);
    }

    int upper(int symbol) const { return m_bounds[symbol]; }
    int lower(int symbol) const { return m_bounds[symbol + 1]; }
    int symbolAt(int place) const
    {
        int symbol = 0;
        while (symbol < m_last && lower(symbol) > place)
            ++symbol;
        return symbol;
    }

    void learn(int symbol)
    {
        // The giver changes after about a quarter of its width in turns, but the old one still
        // pays for the current symbol.
        int next = m_giver;
        if (++m_turns > m_mostTurns) {
            next = (next + 1) & m_last;
            m_mostTurns = (upper(next) - lower(next)) >> 2;
            m_turns = 1;
        }
        // Moves one 64th from the giver to the symbol by shifting the bounds between them. In a
        // new model of eight, symbol 0 grows from 8 to 9 and symbol 7 shrinks from 7 to 6. A giver
        // of width 1 gives nothing, so it can still be decoded.
        if (upper(m_giver) - lower(m_giver) > 1) {
            for (int i = symbol; i < m_giver; ++i)
                --m_bounds[i + 1];
            for (int i = m_giver; i < symbol && next <= symbol; ++i)
                ++m_bounds[i + 1];
        }
        m_giver = next;
    }

private:
    int m_last, m_giver;
    int m_turns = 0, m_mostTurns = 0;
    uint8_t m_bounds[9] = {};  // falling
};

class RangeDecoder {
public:
    explicit RangeDecoder(RAW& raw) : bits(raw.start_bits()) {}

    int next(Model& model)
    {
        shiftIn();
        // The size is between 128 and 255 here, so the unit is 8 to 15 and can't be zero. With a
        // new model of eight, a size of 255 and a code 100 above the base, the place is 403 / 15 =
        // 26, which is symbol 4.
        const int unit = m_size >> 4;
        const int symbol = model.symbolAt((uint16_t(m_code - m_base + 1) * 4 - 1) / unit);
        const int low = model.lower(symbol) * unit >> 2;
        // Symbol 0 takes what rounding leaves at the top. In the example symbol 4 runs from 86 to
        // 116, so the size becomes 30.
        m_size = (symbol > 0 ? model.upper(symbol) * unit >> 2 : m_size) - low;
        // A size of zero would keep the doubling below from ending.
        RAW::require(m_size > 0, damaged);
        // Doubles the size to at least 128 and counts the bits to read next time: 30 becomes 240
        // after three.
        for (m_wanted = 0; m_size < 128; m_size *= 2)
            ++m_wanted;
        m_base = uint16_t((m_base + low) << m_wanted);
        model.learn(symbol);
        return symbol;
    }

    BitStream bits;

private:
    // After eight 1 bits the encoder stuffs a bit that absorbs a carry.
    void shiftIn()
    {
        m_code = uint16_t(m_code << m_wanted | bits.getbithuff(m_wanted));
        int place = m_wanted;
        // A negative m_carry says that the last run of 1 bits is still near. The search then
        // starts lower, so that it doesn't count those bits again.
        if (m_carry < 0) {
            place += m_carry + 1;
            m_carry = place < 1 ? place - 1 : 0;
        }
        do
            --place;
        while (place >= 0 && (m_code >> place & 0xFF) != 0xFF);
        if (place > 0) {
            // Takes out the bit below the run: its value is added to the bits above, and the lower
            // bits move up by one. The bit read next fills the gap, or is itself the stuffed bit
            // if the run ended at place 0.
            const int stuffed = 1 << (place - 1);
            m_code =
                uint16_t((m_code & (stuffed - 1)) << 1 | ((m_code + 2 * (m_code & stuffed)) & -2 * stuffed));
        }
        if (place >= 0) {
            m_code = uint16_t(m_code + bits.getbithuff(1));
            m_carry = place - 8;
        }
    }

    uint16_t m_code = 0, m_base = 0;
    int m_size = 0xFF, m_wanted = 8, m_carry = 0;
};

struct Segment {
    int64_t firstCell, offset;
};

// `holes` has a bit for each row modulo 8, set if those rows lack half of their cells.
bool isHole(const RAW& raw, int holes, int row)
{
    // Rows count from the bottom, so the last row belongs to bit 7.
    return holes >> ((row - raw.raw_height) & 7) & 1;
}

void smal_decode_segment(RAW& raw, const Segment& segment, const Segment& next, int holes)
{
    // The next segment's first cell ends this one, but not beyond the picture.
    const int64_t end = std::min(next.firstCell, int64_t(raw.raw_width) * raw.raw_height);
    RAW::require(segment.firstCell <= next.firstCell, damaged);
    const int trailer = 12;
    raw.seek(segment.offset + 1);
    RangeDecoder decoder(raw);
    Model lowBits(8), middleBits(8), highBits(4);
    uint8_t levels[2] = {};
    for (int64_t cell = segment.firstCell, count = 0; cell < end; ++cell) {
        const int signAndLow = decoder.next(lowBits), middle = decoder.next(middleBits);
        // Two high, three middle and two low bits make up the size of the difference, and bit 2 of
        // the first symbol is its sign. Symbols 6, 3 and 1 give 32 + 12 + 2 = 46, negated. A
        // negative zero stands for 128, half of the range in which levels wrap.
        int difference = decoder.next(highBits) << 5 | middle << 2 | (signAndLow & 3);
        if (signAndLow & 4)
            difference = difference ? -difference : 0x80;
        // Close to the next segment the differences are no longer applied, and the remaining cells
        // repeat the last level of their parity.
        if (segment.offset + 1 + int64_t(decoder.bits.bytesUsed()) + trailer < next.offset) {
            levels[cell & 1] = uint8_t(levels[cell & 1] + difference);
            raw.ran_out |= decoder.bits.cut();
        }
        raw.raw_image[cell] = levels[cell & 1];
        // With the loop's own step this skips two cells after an even one: a row that starts at
        // cell 0 stores 0, 3, 4, 7, 8 and leaves 1, 2, 5, 6 to fill_holes.
        if (holes && cell % 2 == 0 && isHole(raw, holes, int(cell / raw.raw_width)))
            cell += 2;
        if (++count % 4096 == 0)
            raw.poll();
    }
    raw.poll();
}

uint16_t median4(std::array<int, 4> values)
{
    // Dropping the lowest and the highest keeps a single outlier from showing.
    std::sort(values.begin(), values.end());
    return uint16_t((values[1] + values[2]) >> 1);
}

void fill_holes(RAW& raw, int holes)
{
    for (int row = 2; row < raw.height - 2; ++row) {
        if (!isHole(raw, holes, row))
            continue;
        uint16_t* const cells = raw.raw_row(row);
        const int down = raw.raw_width;
        for (int col = 1; col < raw.width - 1; col += 4)
            cells[col] = median4(
                {cells[col - down - 1], cells[col - down + 1], cells[col + down - 1], cells[col + down + 1]});
        // The rows two above and below help only if they have their own cells in this column.
        const bool besideHoles = isHole(raw, holes, row - 2) || isHole(raw, holes, row + 2);
        for (int col = 2; col < raw.width - 2; col += 4)
            cells[col] =
                besideHoles
                    ? uint16_t((cells[col - 2] + cells[col + 2]) >> 1)
                    : median4({cells[col - 2], cells[col + 2], cells[col - 2 * down], cells[col + 2 * down]});
    }
}

}  // namespace

void RAW::smal_v6_load_raw()
{
    maximum = 0xFF;
    seek(16);
    // The end offset of INT_MAX leaves the number of cells as the limit.
    smal_decode_segment(*this, {0, get2()}, {int64_t(raw_width) * raw_height, INT_MAX}, 0);
}

void RAW::smal_v9_load_raw()
{
    maximum = 0xFF;
    seek(67);
    const uint32_t table = get4();
    std::vector<Segment> segments(get1() & 0xFF);
    seek(table);
    // Braces evaluate from left to right, so the cell is read before the offset.
    for (Segment& segment : segments)
        segment = {get4(), get4() + data_offset};
    require(!segments.empty() && segments[0].firstCell < raw_width);
    seek(78);
    const int holes = get1();
    seek(88);
    // This last entry only marks the end of the segment before it; the loop doesn't decode it.
    segments.push_back({int64_t(raw_width) * raw_height, get4() + data_offset});
    poll();
    for (size_t i = 0; i + 1 < segments.size(); ++i)
        smal_decode_segment(*this, segments[i], segments[i + 1], holes);
    // Filling reads rows on both sides, so it has to follow the last segment.
    fill_holes(*this, holes);
}
