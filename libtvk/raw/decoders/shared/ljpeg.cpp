// Lossless JPEG as cameras write it, and 16-bit DCT blocks.
#include "libtvk/raw/decoders/shared/ljpeg.h"

#include <cmath>

#include "libtvk/core/fast.h"

namespace {

enum Marker {
    BaselineFrame = 0xFFC0,
    ExtendedFrame = 0xFFC1,
    LosslessFrame = 0xFFC3,
    CodeTables = 0xFFC4,
    ScanStart = 0xFFDA,
    Quantisers = 0xFFDB,
    RestartInterval = 0xFFDD,
};

void readFrameHeader(ByteReader& segment, int marker, jhead& frame)
{
    frame.process = marker & 0xFF;
    frame.bits = segment.u8();
    frame.rows = segment.be16();
    frame.columns = segment.be16();
    frame.components = segment.u8();
    if (marker == LosslessFrame) {
        segment.skip(1);
        const int sampling = segment.u8();
        // Sampling factors 2 x 1 (0x21) give 2 * 1 - 1 = 1 further luma sample, 2 x 2 give 3. The
        // mask keeps damaged values within 0 to 3.
        frame.sraw_extra = ((sampling >> 4) * (sampling & 15) - 1) & 3;
    }
    frame.components += frame.sraw_extra;
}

void readCodeTables(ByteReader& segment, jhead& frame)
{
    while (segment.left() > 0) {
        const int slot = segment.u8();
        // Slots 0 to 3 and 16 to 19 pass, which all lie within the 20 entries of code_tables.
        if (slot & ~(jhead::firstAcTable | 3))
            break;
        frame.code_tables[slot] = std::make_shared<HuffmanTable>(make_decoder_ref(segment));
    }
}

void readScanHeader(ByteReader& segment, jhead& frame)
{
    segment.skip(2 * size_t(segment.u8()));
    frame.predictor = segment.u8();
    segment.skip(1);
    // The low four bits are the point transform: 14 bits less 2 leave samples of 12. Without an
    // earlier frame header bits is not positive here, so ljpeg_start refuses the file.
    frame.bits -= segment.u8() & 15;
}

// Fills each empty slot from the one before it, so slot 0 must be present. With sraw_extra = 1 the
// components then use tables 0, 0, 1, 1. The chroma slots are filled first, because the second
// fill overwrites slot 1.
void shareCodeTables(jhead& frame)
{
    auto& tables = frame.code_tables;
    for (size_t slot = 1; slot < std::size(tables); ++slot)
        if (!tables[slot])
            tables[slot] = tables[slot - 1];
    if (frame.sraw_extra) {
        std::fill(tables + 2, tables + 6, tables[1]);
        std::fill(tables + 1, tables + 1 + frame.sraw_extra, tables[0]);
    }
}

void skipRestartMarker(ByteReader& input)
{
    // Slides a window of two bytes over the input until it holds 0xFFD0 to 0xFFDF, or the input
    // ends.
    for (int mark = 0; input.left() > 0 && mark >> 4 != 0xFFD;)
        mark = (mark << 8 | input.u8()) & 0xFFFF;
}

// The numbers are the predictor selectors of the JPEG standard. With left 100, above 110 and
// aboveLeft 104, selector 5 gives 100 + (6 >> 1) = 103.
int predict(int predictor, int left, int above, int aboveLeft)
{
    switch (predictor) {
        case 1:
            return left;
        case 2:
            return above;
        case 3:
            return aboveLeft;
        case 4:
            return left + above - aboveLeft;
        case 5:
            return left + ((above - aboveLeft) >> 1);
        case 6:
            return above + ((left - aboveLeft) >> 1);
        case 7:
            return (left + above) >> 1;
        default:
            return 0;
    }
}

// The general case; `above` is null for the first line.
void decodeLine(jhead& frame, int columns, uint16_t* line, const uint16_t* above)
{
    // Works on a copy of the stream. Storing it back at the end lets the next reader go on at the
    // right bit.
    BitStream bits = *frame.stream;
    const int step = frame.components;
    int luma = 0;
    for (int col = 0, at = 0; col < columns; ++col) {
        for (int c = 0; c < step; ++c, ++at) {
            const int difference = bits.ljpeg_diff(*frame.code_tables[c]);
            const bool isLuma = frame.sraw_extra && c <= frame.sraw_extra;
            int expected;
            // The luma samples of a line form one chain, which also runs from the last of a pixel
            // to the first of the next.
            if (isLuma && at > 0) {
                expected = luma;
            } else if (col > 0) {
                expected = line[at - step];
            } else {
                // The first column has no left neighbour and continues from the first column of
                // the line above, which column_pred carries from line to line.
                expected = frame.column_pred[c];
                frame.column_pred[c] = uint16_t(expected + difference);
            }
            // Column 0 is left out, as at - step would lie before the line. With a single column,
            // as on the fast path, `above` is therefore never read.
            if (above && col > 0)
                expected = predict(frame.predictor, expected, above[at], above[at - step]);
            line[at] = uint16_t(expected + difference);
            if (isLuma)
                luma = line[at];
        }
    }
    frame.stream = bits;
}

// Fast path for nearly all files: each sample is predicted from its left neighbour. The first column must
// already be decoded.
template <int components>
void continueLine(jhead& frame, uint16_t* line)
{
    BitStream bits = *frame.stream;
    const HuffmanTable* tables[components];
    uint16_t left[components];
    for (int c = 0; c < components; ++c) {
        tables[c] = frame.code_tables[c].get();
        // Takes over the first pixel, from which the chain of differences goes on.
        left[c] = line[c];
    }
    const uint16_t* const end = line + frame.lineSamples();
    for (line += components; line < end; line += components) {
#pragma GCC unroll 4
        for (int c = 0; c < components; ++c)
            line[c] = left[c] = uint16_t(left[c] + bits.ljpeg_diff(*tables[c]));
    }
    frame.stream = bits;
}

TVK_FAST int countAbove(const uint16_t* samples, int count, uint16_t largest)
{
    int found = 0;
    for (int i = 0; i < count; ++i)
        found += samples[i] > largest;
    return found;
}

// Where each coefficient of the zigzag order lies in the block.
std::array<uint8_t, 64> zigzagPlaces()
{
    // Even diagonals run up to the right, odd ones down to the left, so the places begin 0, 1, 8,
    // 16, 9, 2.
    std::array<uint8_t, 64> places;
    int next = 0;
    for (int diagonal = 0; diagonal < 15; ++diagonal)
        for (int i = std::max(0, diagonal - 7); i <= std::min(diagonal, 7); ++i)
            places[next++] = uint8_t(diagonal & 1 ? 8 * i + diagonal - i : 8 * (diagonal - i) + i);
    return places;
}

typedef std::array<std::array<float, 8>, 8> Block;

// For each place, the weight of each frequency.
Block cosineWeights()
{
    // Frequency 0 weighs 0.3536 in each pass, 1/8 in both: a block with only a first coefficient
    // of 800 becomes 100 everywhere.
    Block weights;
    for (int place = 0; place < 8; ++place)
        for (int wave = 0; wave < 8; ++wave)
            weights[place][wave] =
                float(cos((2 * place + 1) * wave * M_PI / 16) / 2 * (wave ? 1 : M_SQRT1_2));
    return weights;
}

// Transforms the rows and transposes the result, so that two calls make the 2-D inverse DCT.
Block transformAndTurn(const Block& block)
{
    static const Block weights = cosineWeights();
    Block result = {};
    for (int row = 0; row < 8; ++row)
        for (int place = 0; place < 8; ++place)
            for (int wave = 0; wave < 8; ++wave)
                result[place][row] += block[row][wave] * weights[place][wave];
    return result;
}

}  // namespace

// Walks the segments up to the scan header and leaves the input at the coded data. With
// informationOnly it fills in the header fields but neither tables nor row_buf, so ljpeg_row
// cannot follow.
bool RAW::ljpeg_start(jhead& frame, bool informationOnly)
{
    frame = {};
    if ((input->be16() & 0xFF) != 0xD8)  // some cameras write a wrong first byte
        return false;
    for (int marker = 0; marker != ScanStart;) {
        marker = input->be16();
        const uint16_t length = uint16_t(input->be16() - 2);
        const uint8_t* const bytes = input->take(length);
        // Must precede any use of the bytes. A marker is 0xFF and a byte other than 0.
        if (marker <= 0xFF00 || input->cut())
            return false;
        ByteReader segment(bytes, length);
        if (marker == BaselineFrame || marker == ExtendedFrame || marker == LosslessFrame) {
            readFrameHeader(segment, marker, frame);
            // Nine bytes are the size for one component: six of common fields and three of its
            // own.
            if (length == 9 && dng_version == 0)  // such cameras write a byte more than they count
                skip(1);
        } else if (marker == CodeTables && !informationOnly) {
            readCodeTables(segment, frame);
        } else if (marker == ScanStart) {
            readScanHeader(segment, frame);
        } else if (marker == Quantisers && length > sizeof frame.quant_table) {
            segment.skip(1);
            for (uint16_t& quantiser : frame.quant_table)
                quantiser = segment.be16();
        } else if (marker == RestartInterval) {
            frame.restart = segment.be16();
        }
        if (segment.cut())
            return false;
    }
    // Bits are checked after the point transform was taken off. Six components are what
    // column_pred holds, and 16 bits what a sample holds.
    if (frame.bits < 1 || frame.bits > 16 || frame.components < 1 || frame.components > 6 ||
        frame.rows == 0 || frame.columns == 0)
        return false;
    if (informationOnly)
        return true;
    if (!frame.code_tables[0])
        return false;
    shareCodeTables(frame);
    frame.row_buf.resize(2 * size_t(frame.lineSamples()));
    ff_stuffed = true;
    return true;
}

// Lines must be asked for in order from 0, since each continues the stream and the predictors. The
// returned line stays intact while the next is decoded, and is overwritten by the one after that.
const uint16_t* RAW::ljpeg_row(int line, jhead& frame)
{
    // With 100 columns and an interval of 200, every second line starts anew. The product is taken
    // in 64 bits so that it cannot overflow.
    if (line == 0 || (frame.restart && int64_t(line) * frame.columns % frame.restart == 0)) {
        // Prediction restarts at the middle of the range, 8192 for 14 bits.
        std::fill(std::begin(frame.column_pred), std::end(frame.column_pred), 1 << (frame.bits - 1));
        if (line > 0)
            skipRestartMarker(*input);
        frame.stream = start_bits(frame.mostBytes());
    }
    const int samples = frame.lineSamples();
    uint16_t* const present = &frame.row_buf[line & 1 ? samples : 0];
    const uint16_t* const above = line > 0 ? &frame.row_buf[line & 1 ? 0 : samples] : nullptr;

    static constexpr void (*quickLines[])(jhead&, uint16_t*) = {continueLine<1>, continueLine<2>,
                                                                continueLine<3>, continueLine<4>};
    const bool quick = frame.predictor == 1 && !frame.sraw_extra && frame.components <= 4;
    // On the fast path this decodes only the first column, which continueLine needs as its start.
    decodeLine(frame, quick ? 1 : frame.columns, present, above);
    if (quick)
        quickLines[frame.components - 1](frame, present);
    data_errors += countAbove(present, samples, uint16_t((1 << frame.bits) - 1));
    poll(*frame.stream);
    return present;
}

// Decodes one block into dct_out. The stream must already be open; column_pred[0] carries the
// first coefficient from block to block.
void RAW::ljpeg_idct(jhead& frame)
{
    static const std::array<uint8_t, 64> zigzag = zigzagPlaces();
    BitStream& bits = *frame.stream;
    Block block = {};
    const int64_t level =
        frame.column_pred[0] + int64_t(bits.ljpeg_diff(*frame.code_tables[0])) * frame.quant_table[0];
    frame.column_pred[0] = int(level);
    block[0][0] = float(frame.column_pred[0]);
    for (int i = 1; i < 64; ++i) {
        const int code = bits.getbithuff(*frame.code_tables[jhead::firstAcTable]);
        const int zeros = code >> 4, length = code & 15;
        // Length 0 ends the block, except in code 0xF0: that moves i by 15 and the loop by one
        // more, 16 places in all.
        if (length == 0 && zeros < 15)
            break;
        // Keeps damaged run lengths inside the block and the quantiser table.
        i = std::min(i + zeros, 63);
        block[zigzag[i] / 8][zigzag[i] % 8] = float(bits.difference(length) * frame.quant_table[i]);
    }
    block = transformAndTurn(transformAndTurn(block));
    // Clamped before the conversion, which is undefined for floats outside the target's range.
    for (int i = 0; i < 64; ++i)
        frame.dct_out[i] = uint16_t(std::clamp(block[i / 8][i % 8] + 0.5f, 0.f, 65535.f));
}
