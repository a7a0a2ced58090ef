// Kodak's RADC compression, of the DC40 and DC50 and their relatives. A band of four rows is three planes:
// green, and the differences of red and blue to it. They are coded from right to left in blocks of 2 x 2.
#include "libtvk/raw/decoders/shared/bitstream.h"

namespace {

struct Code {
    int8_t length, value;
};

// How a block is coded. Kinds 1 to 7 are differences, each with its own tree of steps. A block's kind also
// selects the tree that codes the next block's kind.
enum BlockKind { Run = 0, Literals = 8 };
// RunSteps + kind gives trees 11 to 17 for kinds 1 to 7.
enum Tree { RunLengths = 9, RunSteps = 10 };  // those of the steps follow

// Shorter trees are filled up with codes of length 0, which the constructor of RadcDecoder leaves
// out.
const Code trees[18][9] = {
    {{1, 1}, {2, 3}, {3, 4}, {4, 2}, {5, 7}, {6, 5}, {7, 6}, {7, 8}},
    {{1, 0}, {2, 1}, {3, 3}, {4, 4}, {5, 2}, {6, 7}, {7, 6}, {8, 5}, {8, 8}},
    {{2, 1}, {2, 3}, {3, 0}, {3, 2}, {3, 4}, {4, 6}, {5, 5}, {6, 7}, {6, 8}},
    {{2, 0}, {2, 1}, {2, 3}, {3, 2}, {4, 4}, {5, 6}, {6, 7}, {7, 5}, {7, 8}},
    {{2, 1}, {2, 4}, {3, 0}, {3, 2}, {3, 3}, {4, 7}, {5, 5}, {6, 6}, {6, 8}},
    {{2, 3}, {3, 1}, {3, 2}, {3, 4}, {3, 5}, {3, 6}, {4, 7}, {5, 0}, {5, 8}},
    {{2, 3}, {2, 6}, {3, 0}, {3, 1}, {4, 4}, {4, 5}, {4, 7}, {5, 2}, {5, 8}},
    {{2, 4}, {2, 7}, {3, 3}, {3, 6}, {4, 1}, {4, 2}, {4, 5}, {5, 0}, {5, 8}},
    {{2, 6}, {3, 1}, {3, 3}, {3, 5}, {3, 7}, {3, 8}, {4, 0}, {5, 2}, {5, 4}},
    {{2, 0}, {2, 1}, {3, 2}, {3, 3}, {4, 4}, {4, 5}, {5, 6}, {5, 7}, {4, 8}},
    {{1, 0}, {2, 2}, {2, -2}},
    {{1, -3}, {1, 3}},
    {{2, -17}, {2, -5}, {2, 5}, {2, 17}},
    {{2, -7}, {2, 2}, {2, 9}, {2, 18}},
    {{2, -18}, {2, -9}, {2, -2}, {2, 7}},
    {{2, -28}, {2, 28}, {3, -49}, {3, -9}, {3, 9}, {4, 49}, {5, -79}, {5, 79}},
    {{2, -1}, {2, 13}, {2, 26}, {3, 39}, {4, -16}, {5, 55}, {6, -37}, {6, 76}},
    {{2, -26}, {2, -13}, {2, 1}, {3, -39}, {4, 16}, {5, -55}, {6, -76}, {6, 37}},
};

const int widestPicture = 768;

// Values are held multiplied by multiplier / 16, and level() takes this factor out again: 4096 at
// multiplier 32 is level 2048.
struct Plane {
    // The row above, and the two that are being decoded; each with a column to the right of the picture.
    int16_t rows[3][widestPicture / 2 + 2];
    int multiplier = 16;

    Plane()
    {
        // Level 2048, which finishRow reads as no difference from green.
        for (auto& row : rows)
            std::fill(std::begin(row), std::end(row), 2048);
    }

    void rescale(int next)
    {
        // The ratio of the multipliers in 1/4096: from 16 to 16 it is 256 * 16 = 4096. The old
        // multiplier must not be 0, which decodeBand ensures.
        const int factor = ((0x1000000 / multiplier + 0x7FF) >> 12) * next;
        const int shift = factor > 65564 ? 10 : 12;
        const int64_t scaled = int64_t(factor) << (12 - shift);
        for (auto& row : rows)
            for (int16_t& value : row)
                value = int16_t((value * scaled + (1 << (shift - 1)) - 1) >> shift);
        multiplier = next;
    }

    uint16_t level(int row, int col) const
    {
        return uint16_t(std::max(rows[row + 1][col] * 16 / multiplier, 0));
    }
};

class RadcDecoder {
public:
    explicit RadcDecoder(RAW& raw)
        : m_raw(raw),
          m_bits(raw.start_bits()),
          m_columns(raw.width / 2),
          m_literalShift(raw.kodak_bpp_code == 243 ? 2 : 3)
    {
        for (const auto& tree : trees) {
            std::vector<uint16_t> codes;
            for (const Code& code : tree)
                if (code.length > 0)
                    codes.push_back(uint16_t(code.length << 8 | uint8_t(code.value)));
            m_tables.push_back(HuffmanTable::ofCodes(8, codes));
        }
    }

    void decodeBand(int top)
    {
        // All three multipliers precede the cells of the band. Rescaling also covers the row kept
        // from the last band, since the next prediction starts from it.
        for (Plane& plane : m_planes) {
            const int multiplier = int(m_bits.getbithuff(6));
            m_raw.poll(m_bits);
            RAW::require(multiplier != 0, "The sensor data are damaged");
            plane.rescale(multiplier);
        }
        // Green has two cells in each 2 x 2, so it takes two passes of two rows. Each of the other
        // planes covers the band in one pass and fills the places that green leaves free.
        for (const int row : {top, top + 2}) {
            decodeRows(m_planes[0], true);
            store(m_planes[0], 0, row, 0);
            store(m_planes[0], 1, row + 1, 1);
        }
        for (const int parity : {0, 1}) {
            Plane& plane = m_planes[1 + parity];
            decodeRows(plane, false);
            store(plane, 0, top + parity, 1 - parity);
            store(plane, 1, top + parity + 2, 1 - parity);
        }
    }

    const BitStream& bits() const { return m_bits; }

private:
    int token(int tree) { return int8_t(m_bits.getbithuff(m_tables[tree])); }
    // Gives the middle of a quantisation step: with a shift of 3, the five bits 10 become 21 << 2
    // = 84.
    int literal() { return (2 * int(m_bits.getbithuff(8 - m_literalShift)) + 1) << (m_literalShift - 1); }

    void decodeRows(Plane& plane, bool isGreen)
    {
        auto& rows = plane.rows;
        int col = m_columns;
        const auto eachCell = [&](const auto& valueAt) {
            // The order is part of the format: each cell is predicted from those above and to the
            // right, which must be there already.
            for (const int y : {1, 2})
                for (const int x : {col + 1, col})
                    rows[y][x] = int16_t(valueAt(y, x));
        };
        const auto expected = [&](int y, int x) {
            return isGreen ? (rows[y - 1][x + 1] + 2 * rows[y - 1][x] + rows[y][x + 1]) / 4
                           : (rows[y - 1][x] + rows[y][x + 1]) / 2;
        };
        const auto decodeRun = [&](int blocks) {
            for (int block = 0; block < blocks && col > 0; ++block) {
                col -= 2;
                eachCell(expected);
                // Every second block of a run reads one step for its four cells. It is added after
                // all four are predicted, so it does not influence the predictions within the
                // block.
                const int step = block & 1 ? 16 * token(RunSteps) : 0;
                eachCell([&](int y, int x) { return rows[y][x] + step; });
            }
        };

        const int longestRun = 8;  // one more says that the run goes on
        // The column to the right of the picture starts at level 2048, whatever the multiplier.
        rows[1][col] = rows[2][col] = int16_t(plane.multiplier << 7);
        for (int kind = 1; col > 0;) {
            kind = token(kind);
            if (kind == Run) {
                for (int blocks = longestRun + 1; blocks > longestRun;) {
                    // A token of 8 makes nine: eight blocks are decoded and another length
                    // follows. With one block left no length is read.
                    blocks = col > 2 ? token(RunLengths) + 1 : 1;
                    decodeRun(std::min(blocks, longestRun));
                }
            } else {
                col -= 2;
                eachCell([&](int y, int x) {
                    return kind == Literals ? literal() * plane.multiplier
                                            : 16 * token(RunSteps + kind) + expected(y, x);
                });
            }
        }
        // The greens of neighbouring rows are a column apart.
        std::copy(std::begin(rows[2]), std::end(rows[2]) - isGreen, rows[0] + isGreen);
    }

    void store(const Plane& plane, int planeRow, int row, int firstCol)
    {
        for (int x = 0; x < m_columns; ++x)
            m_raw.raw_row(row)[firstCol + 2 * x] = plane.level(planeRow, x);
    }

    RAW& m_raw;
    BitStream m_bits;
    const int m_columns, m_literalShift;
    std::vector<HuffmanTable> m_tables;
    Plane m_planes[3];
};

void makeToneCurve(uint16_t* curve)
{
    // Linear between the points: 640 becomes 672. Beyond 4095 the curve is flat at 16383, the
    // maximum, so that any 16-bit cell has an entry.
    const struct {
        int x, y;
    } points[] = {{0, 0}, {1280, 1344}, {2320, 3616}, {3328, 8000}, {4095, 16383}, {65535, 16383}};
    for (const auto *from = points, *to = from + 1; to != std::end(points); ++from, ++to)
        for (int x = from->x; x <= to->x; ++x)
            curve[x] = uint16_t(float(x - from->x) / (to->x - from->x) * (to->y - from->y) + from->y + 0.5);
}

void finishRow(RAW& raw, int row)
{
    uint16_t* const cells = raw.raw_row(row);
    // Starts at the first cell that is not green: column 1 in even rows, 0 in odd ones.
    for (int col = ~row & 1; col < raw.width; col += 2) {
        // At the edges the only neighbour counts twice.
        const int green = (cells[col > 0 ? col - 1 : 1] + cells[col + 1 < raw.width ? col + 1 : col - 1]) / 2;
        // Differences are stored halved around 2048: 2148 beside a green of 1000 gives 200 + 1000
        // = 1200.
        cells[col] = uint16_t(std::max((cells[col] - 2048) * 2 + green, 0));
    }
    // A loop of its own, as the one above needs the greens before the curve.
    for (int col = 0; col < raw.width; ++col)
        cells[col] = raw.curve[cells[col]];
}

}  // namespace

void RAW::kodak_radc_load_raw()
{
    // A plane's rows hold no more columns, and a multiple of 4 makes the half width even, so that
    // blocks of two end exactly at the left edge.
    require(width <= widestPicture && width % 4 == 0);
    maximum = 0x3FFF;
    makeToneCurve(curve);
    RadcDecoder decoder(*this);
    for (int top = 0; top < height; top += 4) {
        decoder.decodeBand(top);
        // The rows can be finished at once, because the next band is predicted from the planes and
        // not from these cells.
        for (int row = top; row < top + 4; ++row)
            finishRow(*this, row);
        poll(decoder.bits());
    }
}
