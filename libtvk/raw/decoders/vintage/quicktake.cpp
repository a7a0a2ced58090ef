// Apple's QuickTake 100: steps of 4 bits for green, then of 2 bits for red and blue.
#include "libtvk/raw/decoders/shared/bitstream.h"

namespace {

const int greenSteps[16] = {-89, -60, -44, -32, -22, -15, -8, -2, 2, 8, 15, 22, 32, 44, 60, 89};
// From flat surroundings to sharp edges.
const int colourSteps[6][4] = {{-3, -1, 1, 3},   {-5, -1, 1, 5},   {-8, -2, 2, 8},
                               {-13, -3, 3, 13}, {-19, -4, 4, 19}, {-28, -6, 6, 28}};
// Turns the 8-bit levels of the predictions into 10-bit ones, which end at the 1023 that the
// loader sets as maximum.
const uint16_t linearLevels[256] = {
    0,   1,   2,   3,   4,   5,   6,   7,   8,   9,   11,  12,  13,  14,   15,   16,  17,  18,  19,  20,
    21,  22,  23,  24,  25,  26,  27,  28,  29,  30,  32,  33,  34,  35,   36,   37,  38,  39,  40,  41,
    42,  43,  44,  45,  46,  47,  48,  49,  50,  51,  53,  54,  55,  56,   57,   58,  59,  60,  61,  62,
    63,  64,  65,  66,  67,  68,  69,  70,  71,  72,  74,  75,  76,  77,   78,   79,  80,  81,  82,  83,
    84,  86,  88,  90,  92,  94,  97,  99,  101, 103, 105, 107, 110, 112,  114,  116, 118, 120, 123, 125,
    127, 129, 131, 134, 136, 138, 140, 142, 144, 147, 149, 151, 153, 155,  158,  160, 162, 164, 166, 168,
    171, 173, 175, 177, 179, 181, 184, 186, 188, 190, 192, 195, 197, 199,  201,  203, 205, 208, 210, 212,
    214, 216, 218, 221, 223, 226, 230, 235, 239, 244, 248, 252, 257, 261,  265,  270, 274, 278, 283, 287,
    291, 296, 300, 305, 309, 313, 318, 322, 326, 331, 335, 339, 344, 348,  352,  357, 361, 365, 370, 374,
    379, 383, 387, 392, 396, 400, 405, 409, 413, 418, 422, 426, 431, 435,  440,  444, 448, 453, 457, 461,
    466, 470, 474, 479, 483, 487, 492, 496, 500, 508, 519, 531, 542, 553,  564,  575, 587, 598, 609, 620,
    631, 643, 654, 665, 676, 687, 698, 710, 721, 732, 743, 754, 766, 777,  788,  799, 810, 822, 833, 844,
    855, 866, 878, 889, 900, 911, 922, 933, 945, 956, 967, 978, 989, 1001, 1012, 1023};

// The picture with a border of two cells, which the first rows and columns fill for the predictions.
class Levels {
public:
    // Predictions start from 128, a middle grey. The fifth extra column is needed because the
    // first green row writes up to three cells to the right of its own cell, in the border row
    // above.
    Levels(int width, int height) : m_step(width + 5), m_levels(size_t(m_step) * (height + 4), 128) {}
    uint8_t& operator()(int row, int col) { return m_levels[size_t(row + 2) * m_step + col + 2]; }

private:
    int m_step;
    std::vector<uint8_t> m_levels;
};

uint8_t toByte(int value)
{
    return uint8_t(std::clamp(value, 0, 255));
}

void decodeGreenRow(BitStream& bits, Levels& at, int row, int width)
{
    // Greens lie where row and column are both even or both odd. The cell above to the right
    // counts twice in the mean, so neighbours of 100, 104 and 108, with 104 at the upper right,
    // predict 416 / 4 = 104.
    int col = row & 1;
    for (; col < width; col += 2) {
        const int expected = (at(row - 1, col - 1) + 2 * at(row - 1, col + 1) + at(row, col - 2)) >> 2;
        const uint8_t level = at(row, col) = toByte(expected + greenSteps[bits.getbithuff(4)]);
        // The first green of a row also fills the border to its left and the left neighbour of the
        // next row's first green, which would otherwise be predicted from 128.
        if (col < 2)
            at(row, col - 2) = at(row + 1, -1 - col) = level;
        // The top row has no row above it, so its levels are copied there for the next green to
        // the right.
        if (row == 0)
            at(-1, col + 1) = at(-1, col + 3) = level;
    }
    // Repeats the last green beyond the right edge. The next row's prediction and the colour step
    // of the loader both read that cell.
    at(row, col) = at(row, col - 2);
}

int sharpness(int above, int left, int corner)
{
    // The sum is twice the distance from the lowest to the highest of the three. Levels of 100,
    // 110 and 104 give 10 + 4 + 6 = 20, which passes three thresholds and selects the steps of 3
    // and 13.
    const int spread = abs(above - left) + abs(above - corner) + abs(left - corner);
    return (spread >= 4) + (spread >= 8) + (spread >= 16) + (spread >= 32) + (spread >= 48);
}

void decodeColourRow(BitStream& bits, Levels& at, int row, int width)
{
    for (int col = ~row & 1; col < width; col += 2) {
        const int above = at(row - 2, col), left = at(row, col - 2);
        const int* const steps =
            colourSteps[row < 2 || col < 2 ? 2 : sharpness(above, left, at(row - 2, col - 2))];
        const uint8_t level = at(row, col) = toByte(((above + left) >> 1) + steps[bits.getbithuff(2)]);
        // In the first two rows the level also becomes the upper neighbour of the next cell, so
        // that cell is in effect predicted from its left neighbour alone.
        if (row < 2)
            at(row - 2, col + 2) = level;
        // Likewise the first cell of a row serves as left neighbour for the row two further down.
        if (col < 2)
            at(row + 2, col - 2) = level;
    }
}

}  // namespace

void RAW::quicktake_100_load_raw()
{
    require(width >= 2 && width <= 640 && height <= 480);
    maximum = 0x3FF;
    Levels at(width, height);
    BitStream bits = start_bits();
    // The bit stream holds the greens of the whole picture, then the colour cells of the even
    // rows, then those of the odd rows. The passes can't be merged, as they share one reader.
    for (int row = 0; row < height; ++row)
        decodeGreenRow(bits, at, row, width);
    for (const int first : {0, 1})
        for (int row = first; row < height; row += 2)
            decodeColourRow(bits, at, row, width);
    for (int row = 0; row < height; ++row) {
        // Red and blue are coded as differences to the greens beside them.
        for (int col = ~row & 1; col < width; col += 2)
            at(row, col) = toByte(((at(row, col - 1) + 4 * at(row, col) + at(row, col + 1)) >> 1) - 256);
        for (int col = 0; col < width; ++col)
            raw_row(row)[col] = linearLevels[at(row, col)];
    }
    poll(bits);
}
