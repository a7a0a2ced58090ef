// Olympus's compressed files: differences to a prediction from three neighbours, in codes whose width adapts
// to the differences before.
#include "libtvk/core/fast.h"
#include "libtvk/core/io/bitreader.h"
#include "libtvk/raw/raw.h"

namespace {

// The even and the odd columns of a row each have their own state.
class AdaptiveCode {
public:
    // A sign, the two lowest bits, the high part of the magnitude as a run of zeros, and its low part.
    __attribute__((always_inline)) int next(MsbBitReader& bits)
    {
        const int longestRun = 12;
        const int extra = m_smallInARow < 3 ? 2 : 0;
        const int width = std::max(2 + extra, 32 - __builtin_clz(uint16_t(m_magnitude) | 1) - extra);
        const uint32_t ahead = bits.peek(32);
        const int zeros = __builtin_clz(ahead << 3 | 1u << (31 - longestRun));
        if (__builtin_expect(zeros < longestRun, true)) {
            m_magnitude = zeros << width | int(ahead << (4 + zeros) >> (32 - width));
            bits.skip(4 + zeros + width);
        } else {  // the high part follows as a number, with a spare bit behind it
            const int both = ahead >> 1 & 0xFFFF;
            m_magnitude = both >> (width + 1) << width | (both & ((1 << width) - 1));
            bits.skip(3 + longestRun + 16);
        }
        const int difference = (m_magnitude ^ int32_t(ahead) >> 31) + m_drift;
        m_drift = (3 * difference + m_drift) >> 5;
        m_smallInARow = (m_smallInARow + 1) & -int(m_magnitude <= 16);
        return 4 * difference + int(ahead >> 29 & 3);
    }

private:
    int m_magnitude = 0, m_drift = 0, m_smallInARow = 0;
};

// Branch-free select: on noisy data a branch would be mispredicted half the time.
inline int choose(bool condition, int ifSo, int otherwise)
{
    return otherwise ^ ((ifSo ^ otherwise) & -int(condition));
}

inline int predict(int left, int above, int corner)
{
    const int toLeft = abs(left - corner), toAbove = abs(above - corner);
    const bool onSlope = int64_t(left - corner) * (above - corner) < 0;
    const int alongSlope = choose(std::max(toLeft, toAbove) > 32, left + above - corner, (left + above) >> 1);
    return choose(onSlope, alongSlope, choose(toLeft > toAbove, left, above));
}

// `above` is the row two up, or null.
TVK_FAST void decodeRow(MsbBitReader& stream, const uint16_t* above, uint16_t* cells, int columns)
{
    MsbBitReader bits = stream;
    AdaptiveCode evenCode, oddCode;
    uint16_t even = cells[0] = uint16_t((above ? above[0] : 0) + evenCode.next(bits));
    uint16_t odd = cells[1] = uint16_t((above ? above[1] : 0) + oddCode.next(bits));
    const auto expected = [&](int left, int col) {
        return above ? predict(left, above[col], above[col - 2]) : left;
    };
    int col = 2;
    for (; col + 1 < columns; col += 2) {
        cells[col] = even = uint16_t(expected(even, col) + evenCode.next(bits));
        cells[col + 1] = odd = uint16_t(expected(odd, col + 1) + oddCode.next(bits));
    }
    if (col < columns)
        cells[col] = uint16_t(expected(even, col) + evenCode.next(bits));
    stream = bits;
}

}  // namespace

void RAW::olympus_load_raw()
{
    require(raw_width >= 2);
    const int shownColumns = std::min(left_margin + width, raw_width);
    skip(7);
    MsbBitReader bits(*input);
    for (int row = 0; row < std::min(top_margin + height, raw_height); ++row) {
        uint16_t* const cells = raw_row(row);
        decodeRow(bits, row >= 2 ? raw_row(row - 2) : nullptr, cells, raw_width);
        std::fill(cells + shownColumns, cells + raw_width, 0);
        count_errors(cells, shownColumns, 0xFFF);
        ran_out |= bits.cut();
        poll();
    }
}
