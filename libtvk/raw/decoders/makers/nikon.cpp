// Nikon's compressed files, and its small raw files in YCbCr.
#include "libtvk/raw/decoders/shared/bitstream.h"
#include "libtvk/raw/decoders/shared/pairrows.h"

namespace {

// For 12 bits: lossy, lossy below the split, lossless; then the same for 14. The high half of a symbol tells
// how many low bits of the difference are left out.
// clang-format off
const uint8_t definitions[6][32] = {
    {0, 1, 5, 1, 1, 1, 1, 1, 1, 2, 0, 0, 0, 0, 0, 0,  5, 4, 3, 6, 2, 7, 1, 0, 8, 9, 11, 10, 12, 0},
    {0, 1, 5, 1, 1, 1, 1, 1, 1, 2, 0, 0, 0, 0, 0, 0,  57, 90, 56, 39, 22, 5, 4, 3, 2, 1, 0, 11, 12, 12},
    {0, 1, 4, 2, 3, 1, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0,  5, 4, 6, 3, 7, 2, 8, 1, 9, 0, 10, 11, 12},
    {0, 1, 4, 3, 1, 1, 1, 1, 1, 2, 0, 0, 0, 0, 0, 0,  5, 6, 4, 7, 8, 3, 9, 2, 1, 0, 10, 11, 12, 13, 14},
    {0, 1, 5, 1, 1, 1, 1, 1, 1, 1, 2, 0, 0, 0, 0, 0,  8, 92, 75, 58, 41, 7, 6, 5, 4, 3, 2, 1, 0, 13, 14},
    {0, 1, 4, 2, 2, 3, 1, 2, 0, 0, 0, 0, 0, 0, 0, 0,  7, 6, 8, 5, 9, 4, 10, 3, 11, 12, 2, 0, 1, 13, 14},
};
// clang-format on

struct Coding {
    // Index into definitions. The table after it is used from the split on.
    int table;
    PairRows rows;
    int levels;     // number of distinct input levels of the curve
    int split = 0;  // first row that uses the next table; 0 for none
};

void interpolateCurve(RAW& raw, int points, int step, int levels)
{
    for (int i = 0; i < points; ++i)
        raw.curve[i * step] = raw.get2();
    // Points lie step entries apart, and the gaps are filled in place. This works because a
    // point's own entry is recomputed to the same value and the next point is still untouched.
    // Between 100 and 132 with a step of 16, entry 4 is (100 * 12 + 132 * 4) / 16 = 108.
    for (int i = 0; i < levels; ++i) {
        const int behind = i % step;
        const uint16_t* const point = &raw.curve[i - behind];
        raw.curve[i] = uint16_t((point[0] * (step - behind) + point[step] * behind) / step);
    }
}

// Reads the coding parameters and the curve from the maker note.
Coding readCoding(RAW& raw)
{
    raw.seek(raw.maker_data_offset);
    const int version = raw.get1(), variant = raw.get1();
    if (version == 0x49 || variant == 0x58)
        raw.skip(2110);
    const bool lossless = version == 0x46;

    Coding coding;
    // Follows the order of definitions: 14 bits start at 3, and lossless is two further on, so
    // lossless 14-bit data use table 5.
    coding.table = (lossless ? 2 : 0) + (raw.bits_per_sample == 14 ? 3 : 0);
    for (uint16_t* const start : coding.rows.start)
        raw.read_shorts(start, 2);
    coding.levels = (1 << raw.bits_per_sample) & 0x7FFF;
    const int points = raw.get2();
    // 4096 levels and 257 points give a step of 16. Fewer than two points give 0, which avoids a
    // division by zero and rules out interpolation.
    const int step = points > 1 ? coding.levels / (points - 1) : 0;
    if (version == 0x44 && variant == 0x20 && step > 0) {
        interpolateCurve(raw, points, step, coding.levels);
        raw.seek(raw.maker_data_offset + 562);
        coding.split = raw.get2();
    } else if (!lossless && points <= 0x4001) {
        raw.read_shorts(raw.curve, size_t(points));
        coding.levels = points;
    }
    // Equal entries at the end count as one level, so a curve ending in 4000, 4095, 4095 loses its
    // last entry. Values beyond the first 4095 then count as errors in nikon_load_raw.
    while (coding.levels >= 2 && raw.curve[coding.levels - 2] == raw.curve[coding.levels - 1])
        --coding.levels;
    // Also catches an empty curve and one that is flat throughout, which the loop shortens to a
    // single level.
    RAW::require(coding.levels >= 2, "The curve of the sensor data is damaged");
    return coding;
}

int coarseDifference(BitStream& bits, const HuffmanTable& table)
{
    const int symbol = bits.getbithuff(table), length = symbol & 15, dropped = symbol >> 4;
    if (dropped == 0)
        return bits.difference(length);
    // The dropped low bits are replaced by the middle of their range. Symbol 57 is length 9 with 3
    // bits dropped: six bits are read, and 40 becomes 81 << 2 = 324, the middle of 320 to 327. As
    // in lossless JPEG, a clear top bit means a negative difference, so 10 becomes 84 - 512 =
    // -428.
    const int middle = int((2 * bits.getbithuff(length - dropped) + 1) << (dropped - 1));
    return middle >> (length - 1) ? middle : middle - (1 << length);
}

}  // namespace

void RAW::nikon_load_raw()
{
    Coding coding = readCoding(*this);
    const HuffmanTable fine = make_decoder(definitions[coding.table], sizeof *definitions);
    const HuffmanTable coarse =
        make_decoder(definitions[coding.table + (coding.split != 0)], sizeof *definitions);
    // Needed because readCoding has left the position in the maker note.
    seek(data_offset);
    BitStream bits = start_bits();
    for (int row = 0; row < std::min(top_margin + height, raw_height); ++row) {
        const bool belowSplit = coding.split != 0 && row >= coding.split;
        const int slack = belowSplit ? 16 : 0;  // coarse steps may overshoot
        const int limit = coding.levels + 2 * slack;
        uint16_t* const cells = raw_row(row);
        int errors = 0;
        const auto store = [&](int col, uint16_t value) {
            // Value is unsigned, so a negative one wraps and fails the same test as one that is
            // too large. With slack 16, values from -16 to levels + 15 pass; without it, 0 to
            // levels - 1.
            errors += uint16_t(value + slack) >= limit;
            cells[col] = curve[std::clamp<int>(int16_t(value), 0, 0x3FFF)];
        };
        // Both branches share the bit stream and the state in coding.rows, so decoding runs on
        // across the split and only the code for the differences changes.
        if (belowSplit)
            coding.rows.decode(
                row, raw_width, [&] { return coarseDifference(bits, coarse); }, store);
        else
            coding.rows.decode(
                row, raw_width, [&] { return bits.ljpeg_diff(fine); }, store);
        data_errors += errors;
        poll(bits);
    }
}

// Two pixels in 48 bits. The camera's white balance is undone.
void RAW::nikon_yuv_load_raw()
{
    // The multipliers are divisors below.
    require(camera_mul[0] > 0 && camera_mul[1] > 0 && camera_mul[2] > 0);
    std::vector<uint8_t> bytes(size_t(raw_width + 1) / 2 * 6);
    for (int row = 0; row < height; ++row) {
        read_bytes(bytes.data(), bytes.size());
        for (int col = 0; col < width; ++col) {
            uint64_t pair = 0;
            // The six bytes are little-endian: two lumas at bits 0 and 12, then u at 24 and v at
            // 36. The upper 16 bits of pair stay zero, so v needs no mask.
            for (int i = 5; i >= 0; --i)
                pair = pair << 8 | bytes[col / 2 * 6 + i];
            const int luma = pair >> (col & 1 ? 12 : 0) & 0xFFF;
            const int u = int(pair >> 24 & 0xFFF) - 2048, v = int(pair >> 36) - 2048;
            const int rgb[3] = {int(luma + 1.370705 * v), int(luma - 0.337633 * u - 0.698001 * v),
                                int(luma + 1.732446 * u)};
            // The clamp keeps the index into the curve within 12 bits. A multiplier below 1 raises
            // the level, hence the cap at 65535 before the conversion.
            for (int c = 0; c < 3; ++c)
                image_row(row)[col][c] =
                    uint16_t(std::min(curve[std::clamp(rgb[c], 0, 0xFFF)] / camera_mul[c], 65535.f));
        }
        poll();
    }
}
