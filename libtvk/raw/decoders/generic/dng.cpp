// DNG files whose tiles are lossless JPEG, DCT blocks of 16 bits, or not compressed.
#include "libtvk/raw/decoders/shared/dngtones.h"
#include "libtvk/raw/decoders/shared/ljpeg.h"
#include "libtvk/raw/decoders/shared/tiles.h"

namespace {

const char* const tileTooSmall = "A tile of the sensor data is damaged";

// Tiles at the edge reach beyond the sensor.
int rowsInTile(const RAW& raw, int top)
{
    return int(std::min<int64_t>(raw.tile_length, raw.raw_height - top));
}

int storedTileWidth(const RAW& raw)
{
    return raw.tile_width < RAW::notTiled ? int(raw.tile_width) : raw.raw_width;
}

// The JPEG's lines need not match the tile's rows.
void decodeLosslessTile(RAW& raw, jhead& frame, int top, int left)
{
    const int linePixels = frame.lineSamples() / int(raw.samples_per_pixel);
    const int rows = rowsInTile(raw, top);
    // The JPEG of a single strip may be wider than the sensor.
    const bool isWideSingle =
        raw.tile_length >= RAW::notTiled && frame.rows >= rows && linePixels > raw.raw_width;
    // A wide strip keeps its own line length, so the surplus of each line falls outside the sensor
    // and adobe_copy_pixel() drops it.
    const int columns =
        isWideSingle ? linePixels : std::min(storedTileWidth(raw), std::max(linePixels, raw.raw_width));
    int row = 0, col = 0;
    for (int line = 0; line < frame.rows && row < rows; ++line) {
        const uint16_t* const samples = raw.ljpeg_row(line, frame);
        // Pixels flow on across the ends of lines and rows: with 256 columns, a line of 512 pixels
        // fills two rows, and two lines of 128 make one.
        for (int done = 0; done < linePixels && row < rows;) {
            const int count = std::min(linePixels - done, columns - col);
            raw.adobe_copy_pixel(top + row, left + col, samples + done * raw.samples_per_pixel, count);
            done += count;
            col += count;
            if (col == columns) {
                col = 0;
                ++row;
            }
        }
    }
    RAW::require(row == rows, tileTooSmall);
}

// The even rows of the tile are the left half of the frame, the odd ones the right half.
void decodeDctTile(RAW& raw, jhead& frame, int top, int left)
{
    const int rows = rowsInTile(raw, top), columns = storedTileWidth(raw);
    RAW::require(raw.samples_per_pixel == 1 && frame.columns <= 2 * columns + 16);
    frame.column_pred[0] = 16384;
    frame.stream = raw.start_bits(frame.mostBytes());
    int line = 0;
    for (; line + 7 < frame.rows && 2 * line < rows; line += 8) {
        for (int index = 0; index + 7 < frame.columns; index += 8) {
            raw.ljpeg_idct(frame);
            // In a tile of 256 columns, a block at index 264 lies in the right half, so it starts
            // one row down at column 8. Its lines go to every second row, which is why 8 lines of
            // the frame cover 16 rows of the tile.
            const int row = top + index / columns + 2 * line, col = left + index % columns;
            for (int i = 0; i < 8; ++i)
                raw.adobe_copy_pixel(row + 2 * i, col, frame.dct_out + 8 * i, 8);
        }
        raw.poll(*frame.stream);
    }
    RAW::require(2 * line >= rows && frame.columns >= 2 * columns, tileTooSmall);
}

// Each row begins with a new byte.
void readPackedRow(RAW& raw, std::vector<uint16_t>& samples)
{
    if (raw.bits_per_sample == 16)
        return raw.read_shorts(samples.data(), samples.size());
    const int length = int(raw.bits_per_sample);
    // The stream has its own position, so the input is moved past the row separately, rounded up
    // to whole bytes: 5 samples of 12 bits take 8 bytes.
    BitStream bits(raw, raw.input->data(), raw.input->left());
    for (uint16_t& sample : samples)
        sample = uint16_t(bits.getbithuff(length));
    raw.ran_out |= bits.cut();
    raw.skip((int64_t(samples.size()) * length + 7) / 8);
}

void checkSamples(const RAW& raw)
{
    // The count serves as a divisor and as the number of values stored in an image pixel, which
    // has room for four.
    RAW::require(raw.samples_per_pixel >= 1 && raw.samples_per_pixel <= 4);
}

}  // namespace

// The input must be at the data of a single strip, or else at a table of 4-byte tile offsets,
// ordered by rows of tiles.
void forEachDngTile(RAW& raw, const std::function<void(int, int)>& decodeTile)
{
    if (raw.tile_length >= RAW::notTiled)
        return decodeTile(0, 0);
    // A side of 0 would keep the loops below from advancing.
    RAW::require(raw.tile_width >= 1 && raw.tile_width <= 0xFFFF && raw.tile_length >= 1 &&
                 raw.tile_length <= 0xFFFF);
    int64_t entry = raw.tell();
    for (int top = 0; top < raw.raw_height; top += int(raw.tile_length)) {
        for (int left = 0; left < raw.raw_width; left += int(raw.tile_width), entry += 4) {
            // Reading a tile moves the input, so the place in the table is kept in entry.
            raw.seek(entry);
            raw.seek(raw.get4());
            raw.poll();
            decodeTile(top, left);
        }
    }
}

// Stores `count` pixels of a row, clipped to the picture.
void RAW::adobe_copy_pixel(int row, int col, const uint16_t* samples, int count)
{
    const int step = int(samples_per_pixel);
    // Of two samples for each cell, shot_index decides which is taken: 0 the first, anything else
    // the second.
    if (step == 2 && shot_index != 0 && raw_image)
        ++samples;
    if (raw_image) {
        if (row >= raw_height)
            return;
        uint16_t* const cells = raw_row(row);
        for (const int end = std::min(col + count, raw_width); col < end; ++col, samples += step)
            cells[col] = curve[*samples];
        return;
    }
    // Unlike the mosaic, the image has no margins, so row and col may turn negative. With col at
    // -3, the first three pixels are skipped.
    row -= top_margin;
    col -= left_margin;
    if (row < 0 || row >= height)
        return;
    for (int i = std::max(0, -col); i < std::min(count, width - col); ++i)
        for (int c = 0; c < step; ++c)
            image_row(row)[col + i][c] = curve[samples[i * step + c]];
}

void RAW::lossless_dng_load_raw()
{
    checkSamples(*this);
    forEachDngTile(*this, [this](int top, int left) {
        jhead frame;
        require(ljpeg_start(frame), ljpegRefused);
        require(frame.process == jhead::losslessProcess || frame.process == jhead::dctProcess, ljpegRefused);
        (frame.process == jhead::dctProcess ? decodeDctTile : decodeLosslessTile)(*this, frame, top, left);
    });
    subtractBlackOfLines(*this);
}

void RAW::packed_dng_load_raw()
{
    checkSamples(*this);
    require(bits_per_sample >= 1);
    forEachDngTile(*this, [this](int top, int left) {
        // The full width of a tile is read even where it reaches beyond the sensor, because the
        // file stores those samples and the next row begins after them.
        const int columns = tile_length < notTiled ? int(tile_width) : raw_width;
        std::vector<uint16_t> samples(size_t(columns) * samples_per_pixel);
        for (int row = 0; row < rowsInTile(*this, top); ++row) {
            readPackedRow(*this, samples);
            adobe_copy_pixel(top + row, left, samples.data(), columns);
            poll();
        }
    });
    subtractBlackOfLines(*this);
}
