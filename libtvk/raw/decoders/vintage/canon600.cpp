// Canon's PowerShot 600: packed cells, and a white balance and colour matrix that are worked out from them.
#include <cmath>

#include "libtvk/raw/raw.h"

namespace {

const int rowCells = 896;

struct FixedBalance {
    int temperature;
    int levels[4];
};
// Must stay sorted by temperature, as the search in canon_600_fixed_wb relies on it.
const FixedBalance fixedBalances[4] = {
    {667, {358, 397, 565, 452}},
    {731, {390, 367, 499, 517}},
    {1119, {396, 348, 448, 537}},
    {1399, {485, 431, 508, 688}},
};

// In 1/1024.
const int16_t matrices[6][3][4] = {
    {{-190, 702, -1878, 2390}, {1861, -1349, 905, -393}, {-432, 944, 2617, -2105}},
    {{-1203, 1715, -1136, 1648}, {1388, -876, 267, 245}, {-1641, 2153, 3921, -3409}},
    {{-615, 1127, -1563, 2075}, {1437, -925, 509, 3}, {-756, 1268, 2519, -2007}},
    {{-190, 702, -1886, 2398}, {2153, -1641, 763, -251}, {-452, 964, 3040, -2528}},
    {{-190, 702, -1878, 2390}, {1861, -1349, 905, -393}, {-432, 944, 2617, -2105}},
    {{-807, 1319, -1785, 2297}, {1388, -876, 769, -257}, {-230, 742, 2067, -1555}},
};

// In 1/512, for four rows of two cells.
const int gains[4][2] = {{1141, 1145}, {1128, 1109}, {1178, 1149}, {1128, 1109}};
// The smallest entry of gains. It sets the new maximum, so that a full cell reaches it whatever
// its gain; change it together with the table.
const int leastGain = 1109;

// Eight cells in ten bytes; the second and the last byte hold their lowest bits.
void unpackGroup(const uint8_t* bytes, uint16_t* cells)
{
    // The second byte is used from its highest bits down, the last from its lowest up. Bytes 0x80,
    // 0xC0 make the first cell 128 * 4 + 3 = 515.
    for (int i = 0; i < 4; ++i) {
        cells[i] = uint16_t(bytes[i ? i + 1 : 0] << 2 | (bytes[1] >> (6 - 2 * i) & 3));
        cells[4 + i] = uint16_t(bytes[5 + i] << 2 | (bytes[9] >> 2 * i & 3));
    }
}

typedef std::array<int, 4> Block;  // the four colours of 2 x 2 cells

Block blockAt(RAW& raw, int row, int col)
{
    Block block = {};
    for (int i = 0; i < 4; ++i)
        block[raw.pattern_color(row + i / 2, col + i % 2)] = raw.mosaic_row(row + i / 2)[col + i % 2];
    return block;
}

// True if both blocks are mid-range and similar.
bool areEven(const Block& upper, const Block& lower)
{
    // The lower limit also keeps judge from dividing by zero.
    for (int c = 0; c < 4; ++c)
        if (std::min(upper[c], lower[c]) < 150 || std::max(upper[c], lower[c]) > 1500 ||
            abs(upper[c] - lower[c]) > 50)
            return false;
    return true;
}

// A block that is nearly white is moved towards white.
RAW::Whiteness judge(const RAW& raw, Block& block, int margin)
{
    // The excess of colours 1 and 3 over 0 and 2, in 1/1024: 500 against 400 gives 256.
    int ratio[2];
    for (int i = 0; i < 2; ++i)
        ratio[i] = (block[2 * i + 1] - block[2 * i]) * 1024 / block[2 * i];
    const RAW::Whiteness whiteness = raw.canon_600_color(ratio, margin);
    // canon_600_color has altered the ratios by now, and the block follows them.
    if (whiteness == RAW::NearWhite)
        for (int i = 0; i < 2; ++i)
            block[2 * i + 1] = block[2 * i] * (1024 + ratio[i]) >> 10;
    return whiteness;
}

}  // namespace

// The even rows come first.
void RAW::canon_600_load_raw()
{
    // The size of the buffer and the count of groups depend on this width.
    require(raw_width == rowCells);
    masked_area = MaskedArea::Sides;
    const int evenRows = (height + 1) / 2;
    for (int stored = 0; stored < height; ++stored) {
        uint8_t bytes[rowCells / 8 * 10];
        read_bytes(bytes, sizeof bytes);
        // With a height of 5, stored rows 0 to 2 go to 0, 2, 4 and the others to 1, 3.
        uint16_t* const cells = raw_row(stored < evenRows ? 2 * stored : 2 * (stored - evenRows) + 1);
        for (int group = 0; group < rowCells / 8; ++group)
            unpackGroup(bytes + 10 * group, cells + 8 * group);
        poll();
    }
}

// The order matters: the automatic balance measures the corrected cells, the fixed one remains
// where it finds no white, and the matrix is chosen by the resulting factors. `black` is needed
// until the new maximum is known.
void RAW::canon_600_correct()
{
    require(black < 0x3FF);
    for (int row = 0; row < height; ++row) {
        uint16_t* const cells = mosaic_row(row);
        for (int col = 0; col < width; ++col)
            cells[col] = uint16_t(std::max(cells[col] - int(black), 0) * gains[row & 3][col & 1] >> 9);
    }
    canon_600_fixed_wb(1311);
    canon_600_auto_wb();
    canon_600_coeff();
    maximum = (0x3FF - black) * leastGain >> 9;
    black = 0;
}

void RAW::canon_600_fixed_wb(int temperature)
{
    // Finds the neighbours on both sides: 1311 lies between 1119 and 1399, with a share of 192 /
    // 280 = 0.69. At an exact match or outside the table both pointers meet, and the share of 0
    // avoids a division by zero.
    const FixedBalance *low = fixedBalances + 3, *high = fixedBalances;
    while (low > fixedBalances && low->temperature > temperature)
        --low;
    while (high < fixedBalances + 3 && high->temperature < temperature)
        ++high;
    const float share =
        low == high ? 0 : float(temperature - low->temperature) / (high->temperature - low->temperature);
    for (int c = 0; c < 4; ++c)
        scale_mul[c] = 1 / (share * high->levels[c] + (1 - share) * low->levels[c]);
}

// Rates a pair of ratios by its distance from a line of whites. Without flash, ratio[1] = 100 has
// the target -38 - 38 = -76 for ratio[0]. For NearWhite both ratios are changed in place.
RAW::Whiteness RAW::canon_600_color(int ratio[2], int margin) const
{
    const bool flash = flash_used != 0;
    if (!flash && (ratio[1] < -264 || ratio[1] > 461))
        return NotWhite;
    const int measured = ratio[1];
    ratio[1] = flash ? std::clamp(measured, -104, 12) : std::clamp(measured, -50, 307);
    const int target = flash || ratio[1] < 197 ? -38 - (398 * ratio[1] >> 10) : -123 + (48 * ratio[1] >> 10);
    const int miss = target - ratio[0];
    if (miss <= margin && miss >= -20 && ratio[1] == measured)
        return White;
    if (abs(miss) >= 4 * margin)
        return NotWhite;
    // Moves only to the edge of the tolerated band. With target -76, margin 150 and ratio[0] =
    // -300, the miss of 224 is cut to 150 and the result is -226.
    ratio[0] = target - std::clamp(miss, -20, margin);
    return NearWhite;
}

void RAW::canon_600_auto_wb()
{
    const float exposure = std::trunc(canon_ev + 0.5f);
    // From exposure 10 to 12 the margin falls from 80 to 40.
    const int margin = flash_used != 0  ? 80
                       : exposure > 12  ? 20
                       : exposure >= 10 ? 280 - 20 * int(exposure)
                                        : 150;
    int64_t totals[2][4] = {}, counts[2] = {};  // of white and of nearly white places
    for (int row = 14; row < height - 14; row += 4) {
        for (int col = 10; col + 1 < width; col += 2) {
            Block upper = blockAt(*this, row, col), lower = blockAt(*this, row + 2, col);
            if (!areEven(upper, lower))
                continue;
            // The less white of the two blocks decides for the pair.
            const Whiteness whiteness = std::max(judge(*this, upper, margin), judge(*this, lower, margin));
            if (whiteness == NotWhite)
                continue;
            for (int c = 0; c < 4; ++c)
                totals[whiteness][c] += upper[c] + lower[c];
            ++counts[whiteness];
        }
    }
    // Leaves the factors of canon_600_fixed_wb in place.
    if (counts[White] == 0 && counts[NearWhite] == 0)
        return;
    // Ten white places are outvoted by 2001 nearly white ones. The chosen kind has at least one
    // place, so no total is 0.
    const Whiteness trusted = counts[White] * 200 < counts[NearWhite] ? NearWhite : White;
    for (int c = 0; c < 4; ++c)
        scale_mul[c] = float(1.0 / totals[trusted][c]);
}

void RAW::canon_600_coeff()
{
    // Only ratios count here, so the scale of the factors, which differs between the two balances,
    // has no effect.
    const float magenta = scale_mul[1] / scale_mul[2], yellow = scale_mul[3] / scale_mul[2];
    int chosen = 0;
    if (flash_used != 0)
        chosen = 5;
    else if (magenta > 1 && magenta <= 1.28 && yellow < 0.8789)
        chosen = 1;
    else if (magenta > 1.28 && magenta <= 2 && yellow <= 2)
        chosen = yellow < 0.8789 ? 3 : 4;
    raw_colors = false;
    for (int i = 0; i < 3; ++i)
        for (int c = 0; c < colors; ++c)
            camera_to_rgb[i][c] = matrices[chosen][i][c] / 1024.f;
}
