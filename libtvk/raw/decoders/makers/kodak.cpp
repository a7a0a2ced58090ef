// Kodak's cameras: rows of bytes, luma and chroma, and the TIFF compressions 262 and 65000.
#include "libtvk/raw/decoders/shared/bitstream.h"

namespace {

// Blue and red are differences from green, and luma is green plus about a quarter of their sum.
// Luma 100, blue 20 and red -10 give green 97, red 87 and blue 117. The clamp keeps the index into
// the curve between 0 and largest.
void putColour(const RAW& raw, RawPixel& pixel, int luma, int blue, int red, int largest)
{
    const int green = luma - ((blue + red + 2) >> 2), levels[3] = {green + red, green, green + blue};
    for (int c = 0; c < 3; ++c)
        pixel[c] = raw.curve[std::clamp(levels[c], 0, largest)];
}

// ---- Compression 65000 ----

const int runColumns = 256;

// Sized for 256 pixels of three values. As 768 is a multiple of 8, the rounding up of counts in
// the decoders below stays inside the array.
struct Block {
    int16_t values[3 * runColumns];
    bool isAbsolute;  // else they are differences
};

// Six words hold one 12-bit value each. Their top nibbles form two more values, which come first.
void readPackedValues(RAW& raw, int16_t* values, int count)
{
    // Whole groups of eight are written, so up to seven values past count are overwritten. Top
    // nibbles 1, 2 and 3 in words 0, 2 and 4 make the first value 0x123; words 1, 3 and 5 make the
    // second.
    for (int i = 0; i < count; i += 8, values += 8) {
        uint16_t words[6];
        raw.read_shorts(words, 6);
        for (const int k : {0, 1})
            values[k] = int16_t(words[k] >> 12 << 8 | words[k + 2] >> 12 << 4 | words[k + 4] >> 12);
        for (int k = 0; k < 6; ++k)
            values[2 + k] = int16_t(words[k] & 0xFFF);
    }
}

// The lengths of all differences, 4 bits each, then the differences in big-endian words that are used from
// their lowest bit up. A length above 12 shows that the block is packed instead.
void kodak_65000_decode(RAW& raw, Block& block, int count)
{
    // Whether the block is packed shows only while the lengths are read. By then data have been
    // consumed as lengths, so the packed reader has to start again from here.
    const int64_t start = raw.tell();
    count = (count + 3) & ~3;
    uint8_t lengths[std::size(block.values)];
    for (int i = 0; i < count; i += 2) {
        const int both = raw.get1();
        lengths[i] = both & 15;
        lengths[i + 1] = both >> 4 & 15;
        // Assigned for each pair, so it is false once all lengths have passed, and callers know
        // that they must add up the values.
        if ((block.isAbsolute = lengths[i] > 12 || lengths[i + 1] > 12)) {
            raw.seek(start);
            return readPackedValues(raw, block.values, count);
        }
    }
    uint64_t bits = 0;
    int ready = 0;
    const auto fetchWord = [&] {
        raw.ran_out |= raw.input->left() < 2;
        bits |= uint64_t(raw.input->be16()) << ready;
        ready += 16;
    };
    // The lengths take count / 2 bytes. For a count of 12 that is 6, and this single word brings
    // the total to 8; from then on words are fetched in pairs.
    if (count & 4)
        fetchWord();
    for (int i = 0; i < count; ++i) {
        // Lengths are at most 12 here, so no more than 11 bits are left when 32 are added, and
        // bits never overflows.
        if (ready < lengths[i]) {
            fetchWord();
            fetchWord();
        }
        block.values[i] = int16_t(BitStream::signedDifference(uint32_t(bits), lengths[i]));
        bits >>= lengths[i];
        ready -= lengths[i];
    }
}

// ---- Compression 262 ----

// Predicts a cell from the two nearest cells of the same colour, in a strip of bytes.
int expectedLevel(const uint8_t* strip, int index, int col, int width, bool isGreen)
{
    // Greens use the cells diagonally above, the others the cell two to the left and the one two
    // rows up. In a strip 10 wide, the cell at 24 is green and uses 13 and 15, while 23 uses 21
    // and 3.
    int first = isGreen ? index - width - 1 : index - 2,
        second = isGreen ? index - width + 1 : index - 2 * width;
    // The first neighbour would lie beyond the left edge or above the strip. A neighbour that is
    // missing is replaced by the other one.
    if (col <= int(!isGreen) || first < 0)
        first = second;
    if (second < 0)
        second = first;
    // Greens in the top row have no row above, so they fall back on the cell two to the left. If
    // that is missing too, the prediction is 0.
    if (first < 0 && col > 1)
        first = second = index - 2;
    return first < 0 ? 0 : (strip[first] + strip[second]) >> 1;
}

}  // namespace

// Each row is rotated by a different amount.
void RAW::kodak_dc120_load_raw()
{
    static const int factors[4] = {162, 192, 187, 92}, offsets[4] = {0, 636, 424, 212};
    maximum = 0xFF;
    for (int row = 0; row < height; ++row) {
        uint8_t bytes[848];
        read_bytes(bytes, sizeof bytes);
        // In row 1 the rotation is 192 + 636 = 828, so column 0 comes from byte 828 and column 20
        // wraps round to byte 0.
        const int rotation = row * factors[row & 3] + offsets[row & 3];
        for (int col = 0; col < width; ++col)
            raw_row(row)[col] = bytes[(col + rotation) % sizeof bytes];
        poll();
    }
}

// Y Cb Y Cr. With decoder_flags a gap follows every 32 rows.
void RAW::kodak_c330_load_raw()
{
    maximum = curve[0xFF];
    // The two spare bytes complete the last group when raw_width is odd: with 5 columns, column 4
    // reads its second chroma from byte 11.
    std::vector<uint8_t> bytes(2 * size_t(raw_width) + 2);
    for (int row = 0; row < height; ++row) {
        read_bytes(bytes.data(), 2 * size_t(raw_width));
        if (decoder_flags && row % 32 == 31)
            skip(32 * raw_width);
        for (int col = 0; col < width; ++col) {
            const uint8_t* const pair = &bytes[col / 2 * 4];
            putColour(*this, image_row(row)[col], bytes[2 * col], pair[1] - 128, pair[3] - 128, 0xFF);
        }
        poll();
    }
}

// A row of chroma lies between the two rows of luma that it serves.
void RAW::kodak_c603_load_raw()
{
    maximum = curve[0xFF];
    std::vector<uint8_t> bytes(3 * size_t(raw_width));
    for (int row = 0; row < height; ++row) {
        if (row % 2 == 0)
            read_bytes(bytes.data(), bytes.size());
        // With a width of 4, bytes 0 to 3 are the upper luma, 4 to 7 the chroma and 8 to 11 the
        // lower luma. The buffer is refilled at even rows and serves the odd row after it.
        const uint8_t* const luma = &bytes[row % 2 * 2 * width];
        for (int col = 0; col < width; ++col) {
            const uint8_t* const chroma = &bytes[width + (col & ~1)];
            putColour(*this, image_row(row)[col], luma[col], chroma[0] - 128, chroma[1] - 128, 0xFF);
        }
        poll();
    }
}

void RAW::kodak_262_load_raw()
{
    static const uint8_t definitions[2][26] = {
        {0, 1, 5, 1, 1, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9},
        {0, 3, 1, 1, 1, 1, 1, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9}};
    const HuffmanTable greenCodes = make_decoder(definitions[0], 26),
                       otherCodes = make_decoder(definitions[1], 26);
    const int stripRows = 32;
    // With a single column, the upper right neighbour in expectedLevel would be the very cell
    // being predicted.
    require(raw_width >= 2);
    masked_area = MaskedArea::Sides;
    // Must be set before get4 reads the table of strip offsets at data_offset. Row 64 starts strip
    // 2, whose offset is at byte 8 of that table.
    byte_order = bigEndian;
    std::vector<uint8_t> strip(size_t(raw_width) * stripRows);
    for (int top = 0; top < raw_height; top += stripRows) {
        seek(data_offset + top / stripRows * 4);
        seek(get4());
        BitStream bits = start_bits();
        // Index restarts with each strip and predictions look only backwards, so the strips are
        // independent and old bytes in the buffer are never used.
        for (int row = top, index = 0; row < std::min(top + stripRows, raw_height); ++row) {
            for (int col = 0; col < raw_width; ++col, ++index) {
                const bool isGreen = (row + col) % 2 == 0;
                const int level = expectedLevel(strip.data(), index, col, raw_width, isGreen) +
                                  bits.ljpeg_diff(isGreen ? greenCodes : otherCodes);
                data_errors += level >> 8 != 0;
                // The strip keeps the level from before the curve, since the differences apply to
                // that. A level outside 0 to 255 is counted above and wraps.
                raw_row(row)[col] = curve[strip[index] = uint8_t(level)];
            }
            poll(bits);
        }
    }
}

void RAW::kodak_65000_load_raw()
{
    Block block;
    for (int row = 0; row < height; ++row) {
        uint16_t* const cells = raw_row(row);
        for (int left = 0; left < width; left += runColumns) {
            const int count = std::min(runColumns, width - left);
            kodak_65000_decode(*this, block, count);
            // Neighbouring columns differ in colour, so even and odd ones have separate sums,
            // which restart with each block. Differences 5, 7, 2 give levels 5, 7, 7.
            int sums[2] = {};
            for (int i = 0; i < count; ++i) {
                const int level = block.isAbsolute ? block.values[i] : sums[i & 1] += block.values[i];
                cells[left + i] = curve[clip16(level)];
                data_errors += level < 0 || cells[left + i] > 0xFFF;
            }
        }
        poll();
    }
}

// Four lumas and two chromas for 2 x 2 pixels.
void RAW::kodak_ycbcr_load_raw()
{
    Block block;
    for (int row = 0; row < height; row += 2) {
        for (int left = 0; left < width; left += runColumns / 2) {
            const int count = std::min(runColumns / 2, width - left);
            kodak_65000_decode(*this, block, 3 * count);
            // Each of the two rows has its own running luma, while chroma is shared by the 2 x 2
            // pixels. Values 0 and 1 belong to the upper row, 2 and 3 to the lower, 4 and 5 are
            // blue and red.
            int lumas[2] = {}, blue = 0, red = 0;
            const int16_t* values = block.values;
            for (int col = left; col < left + count; col += 2, values += 6) {
                blue += values[4];
                red += values[5];
                for (int i = 0; i < 4; ++i) {
                    const int luma = lumas[i / 2] += values[i];
                    data_errors += luma >> 10 != 0;
                    putColour(*this, image_row(row + i / 2)[col + i % 2], luma, blue, red, 0xFFF);
                }
            }
        }
        poll();
    }
}

void RAW::kodak_rgb_load_raw()
{
    Block block;
    for (int row = 0; row < height; ++row) {
        for (int left = 0; left < width; left += runColumns) {
            const int count = std::min(runColumns, width - left);
            kodak_65000_decode(*this, block, 3 * count);
            RawPixel pixel = {};
            for (int i = 0; i < count; ++i) {
                // A sum below zero wraps to a value near 65535, which is above the limit given to
                // count_errors.
                for (int c = 0; c < 3; ++c)
                    pixel[c] = uint16_t(block.values[3 * i + c] + (block.isAbsolute ? 0 : pixel[c]));
                count_errors(pixel.data(), 3, 0xFFF);
                image_row(row)[left + i] = pixel;
            }
        }
        poll();
    }
}

void RAW::kodak_thumb_load_raw()
{
    // A layout of 104 is 3 * 32 + 8: three channels of 8 bits, with a maximum of 255.
    const uint32_t channels = preview_layout >> 5, bits = preview_layout & 31;
    require(channels >= 1 && channels <= 4 && bits >= 1 && bits <= 16);
    colors = int(channels);
    maximum = (1u << bits) - 1;
    read_pixels(colors);
}
