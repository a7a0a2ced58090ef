// The digital backs of Hasselblad, Leaf, Sinar and Imacon. Some take several shots, with the sensor moved by
// one cell between them, so that each pixel gets all colours.
#include "libtvk/raw/decoders/shared/ljpeg.h"
#include "libtvk/raw/decoders/shared/wordbits.h"

namespace {

// Red, green, blue and the second green lie as in 0 1 / 3 2.
int channelOfCell(int row, int col)
{
    // Row 1 starts from 3, and the column flips the lowest bit: column 0 gives 3, column 1 gives
    // 2.
    return (row & 1 ? 3 : 0) ^ (col & 1);
}

// Null outside the visible area.
RawPixel* pixelAt(RAW& raw, int sensorRow, int sensorCol)
{
    // Decoders count from the corner of the sensor, the image from the corner of the visible area.
    const int row = sensorRow - raw.top_margin, col = sensorCol - raw.left_margin;
    return row >= 0 && row < raw.height && col >= 0 && col < raw.width ? raw.image_row(row) + col : nullptr;
}

// Reads two coded lengths, then the two differences of those lengths.
void readDifferences(WordBits& bits, const HuffmanTable& table, int* pair)
{
    // Elements in braces are evaluated from left to right, so the lengths are read in the order of
    // the stream.
    const int lengths[2] = {bits.ph1_bithuff(table), bits.ph1_bithuff(table)};
    for (const int length : lengths) {
        RAW::require(length <= 16, "The sensor data are damaged");
        // A difference of 65535 is the code for -32768.
        const int difference = BitStream::signedDifference(bits.ph1_bithuff(length), length);
        *pair++ = difference == 0xFFFF ? -0x8000 : difference;
    }
}

// Shots beyond the fourth repeat a position.
void storeShot(RAW& raw, int row, int col, int shot, uint16_t value)
{
    // Bit 0 of the shot moves the target down a row, bit 1 moves it left a column, and both cells
    // of a pair go to one pixel. Pixel (2, 4) gets channels 0 and 1 from row 2 of shot 0, then 3
    // and 2 from row 1 of shot 1. The channel depends on the cell that was read, not on the
    // target.
    if (RawPixel* const pixel = pixelAt(raw, row + (shot & 1), (col & ~1) - (shot >> 1 & 1))) {
        uint16_t& channel = (*pixel)[channelOfCell(row, col)];
        channel = shot < 4 ? value : uint16_t((channel + value) >> 1);
    }
}

int wantedShot(const RAW& raw, int shots)
{
    // The caller counts shots from 1 and the result counts from 0. Index 0 means the first shot,
    // and one that is too high means the last.
    return int(std::clamp<uint32_t>(raw.shot_index, 1, shots)) - 1;
}

// The data begin with a table of offsets.
void seekToPart(RAW& raw, int64_t index)
{
    // Each entry takes four bytes and holds a position in the stream.
    raw.seek(raw.data_offset + 4 * index);
    raw.seek(raw.get4());
}

}  // namespace

// A lossless JPEG header, but a bit stream of its own.
void RAW::hasselblad_load_raw()
{
    jhead frame;
    require(ljpeg_start(frame), ljpegRefused);
    // With several shots the levels are halved, and the black level below has to be halved with
    // them.
    const int shots = int(samples_per_pixel), shift = shots > 1;
    // Cells are coded in pairs, so an odd width would make the last pair run past the row.
    require(shots >= 1 && raw_width % 2 == 0);
    const int wanted = wantedShot(*this, shots), gradientPredictor = 11;
    byte_order = littleEndian;
    channel_black[6] >>= shift;
    average_greens |= !raw_image;

    WordBits bits(*this);
    // A ring of the last three rows, which the gradient needs. Row 5 is written to slot 2 and
    // finds row 3, two above it, in slot 0.
    std::vector<int32_t> lastRows(3 * size_t(raw_width));
    for (int row = 0; row < raw_height; ++row) {
        int32_t* const levels = &lastRows[size_t(row % 3) * raw_width];
        const int32_t* const twoAbove = &lastRows[size_t((row + 1) % 3) * raw_width];
        const bool followsGradient = row > 1 && frame.predictor == gradientPredictor;
        for (int pair = 0; pair < raw_width; pair += 2) {
            int differences[12];
            for (int i = 0; i < shots; ++i)
                readDifferences(bits, *frame.code_tables[0], differences + 2 * i);
            const int* next = differences;
            for (const int col : {pair, pair + 1}) {
                // Each cell builds on the one two columns to the left, which has the same colour.
                // The sums are unsigned, because damaged data may make them wrap round.
                uint32_t level = pair > 0 ? uint32_t(levels[col - 2]) : 0x8000 + decoder_flags;
                // Adds half the step between the same columns two rows up: with 1000 to the left
                // and 500 and 600 above, the prediction is 1000 + 300 - 250 = 1050.
                if (pair > 0 && followsGradient)
                    level += uint32_t(twoAbove[col] / 2 - twoAbove[col - 2] / 2);
                // Each shot adds its difference to the level of the shot before, so all must be
                // summed even if only one is wanted.
                for (int shot = 0; shot < shots; ++shot) {
                    level += uint32_t(*next++);
                    if (!raw_image)
                        storeShot(*this, row, col, shot, uint16_t(level >> shift));
                    else if (shot == wanted)
                        raw_row(row)[col] = uint16_t(level >> shift);
                }
                levels[col] = int32_t(level);
            }
        }
        ran_out |= bits.cut();
        poll();
    }
}

// One plane after the other, each in strips.
void RAW::leaf_hdr_load_raw()
{
    // The strip length is a divisor below. Here shot_index counts from 0, unlike in wantedShot.
    require(tile_length > 0 && samples_per_pixel >= 1 && samples_per_pixel <= 4 &&
            shot_index < samples_per_pixel);
    if (!cfa_pattern) {
        maximum = 0xFFFF;
        raw_colors = true;
    }
    // Rounded up: 100 rows in strips of 30 make 4 strips per plane. Row 60 of plane 1 is then in
    // entry 4 + 2 = 6 of the table.
    const int64_t strips = (int64_t(raw_height) + tile_length - 1) / tile_length;
    std::vector<uint16_t> values(raw_width);
    for (uint32_t plane = 0; plane < samples_per_pixel; ++plane) {
        // A plane can be skipped without reading it, because every strip is found through the
        // table.
        if (raw_image && plane != shot_index)
            continue;
        for (int row = 0; row < raw_height; ++row) {
            if (row % tile_length == 0)
                seekToPart(*this, plane * strips + row / tile_length);
            read_shorts(raw_image ? raw_row(row) : values.data(), size_t(raw_width));
            // Rows outside the visible area yield null here, but they had to be read to reach the
            // next row of the strip.
            if (RawPixel* const pixels = raw_image ? nullptr : pixelAt(*this, row, left_margin))
                for (int col = 0; col < width; ++col)
                    pixels[col][plane] = values[left_margin + col];
            poll();
        }
    }
}

void RAW::sinar_4shot_load_raw()
{
    const int shots = 4;
    // A mosaic has room for one value per cell, so only the wanted shot is read, like an ordinary
    // unpacked file.
    if (raw_image) {
        seekToPart(*this, wantedShot(*this, shots));
        return unpacked_load_raw();
    }
    average_greens = true;
    std::vector<uint16_t> values(raw_width);
    for (int shot = 0; shot < shots; ++shot) {
        seekToPart(*this, shot);
        for (int row = 0; row < raw_height; ++row) {
            read_shorts(values.data(), values.size());
            // The sensor moves by a column with bit 0 of the shot and by a row with bit 1. Pixel
            // (2, 4) gets channel 1 from cell (2, 4), 0 from (2, 5), 2 from (3, 4) and 3 from (3,
            // 5), so four shots complete it.
            for (int col = 0; col < raw_width; ++col)
                if (RawPixel* const pixel = pixelAt(*this, row - (shot >> 1), col - (shot & 1)))
                    (*pixel)[channelOfCell(row, col + 1)] = values[col];
            poll();
        }
    }
}

// Expects the stream at the start of the pixels, where RAW::decode has put it, and rows of exactly
// the visible width, without margins. Channels beyond the given number are not written.
void RAW::read_pixels(int channels)
{
    std::vector<uint16_t> values(size_t(width) * channels);
    for (int row = 0; row < height; ++row) {
        read_shorts(values.data(), values.size());
        for (int col = 0; col < width; ++col)
            std::copy_n(&values[size_t(col) * channels], channels, image_row(row)[col].data());
        poll();
    }
}

void RAW::imacon_full_load_raw()
{
    read_pixels(3);
}
