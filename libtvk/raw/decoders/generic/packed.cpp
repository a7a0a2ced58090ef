// Uncompressed sensor data: bytes, 16-bit words, and several bit-packed layouts.
#include "libtvk/core/fast.h"
#include "libtvk/raw/decoders/shared/wordbits.h"

namespace {

// The meaning of decoder_flags for packed_load_raw.
struct Packing {
    explicit Packing(uint32_t flags)
        : zeroAfterTenCells(flags & 1),
          interlaced(flags & 2),
          fieldsApart(interlaced && flags & 4),
          wordBytes(1 + (flags >> 3 & 7)),
          columnSwap(flags >> 6 & 3),
          maskedSides(flags & 0x100),
          rowRounding(int(flags >> 9))
    {
    }

    bool zeroAfterTenCells;
    bool interlaced;   // the even rows come first
    bool fieldsApart;  // and the odd ones start at a separate offset
    int wordBytes;     // little-endian
    int columnSwap;    // XORed with the column
    bool maskedSides;
    int rowRounding;  // these bits of a row's byte count are added to it
};

WordBits startPackedBits(const RAW& raw, const Packing& packing)
{
    // Single bytes are the same as big-endian words, which need fewer fetches.
    if (packing.wordBytes == 1 && !packing.zeroAfterTenCells)
        return WordBits(raw, 4, false);
    return WordBits(raw, packing.wordBytes, true);
}

int64_t oddFieldPlace(const RAW& raw, const Packing& packing, int64_t rowBytes)
{
    if (raw.compression == 0)
        return int64_t(raw.input->size() >> 3 << 2);
    if (packing.zeroAfterTenCells)
        rowBytes = rowBytes * 16 / 15;
    return raw.data_offset + ((raw.raw_height + 1) / 2 * rowBytes + 2047) / 2048 * 2048;
}

TVK_FAST void unpackCells(WordBits& stream, int length, int swap, uint16_t* cells, int first, int end)
{
    WordBits bits = stream;
    int col = first;
    for (; length < 16 && col + 1 < end; col += 2) {
        const uint32_t pair = bits.ph1_bithuff(2 * length);
        cells[col ^ swap] = uint16_t(pair >> length);
        cells[(col + 1) ^ swap] = uint16_t(pair & ((1u << length) - 1));
    }
    for (; col < end; ++col)
        cells[col ^ swap] = uint16_t(bits.ph1_bithuff(length));
    stream = bits;
}

TVK_FAST void shiftDown(uint16_t* cells, int count, int shift)
{
    for (int i = 0; i < count; ++i)
        cells[i] = uint16_t(cells[i] >> shift);
}

// Neighbouring greens are similar, so they lie on the diagonals with the smaller differences.
bool hasOtherGreenDiagonals(const RAW& raw)
{
    const int row = raw.raw_height / 2;
    double sums[2] = {};
    for (int col = 0; col + 1 < raw.width; ++col) {
        const double falling = raw.raw(row, col) - raw.raw(row + 1, col + 1);
        const double rising = raw.raw(row + 1, col) - raw.raw(row, col + 1);
        sums[col & 1] += falling * falling;
        sums[~col & 1] += rising * rising;
    }
    return sums[1] > sums[0];
}

}  // namespace

void RAW::packed_load_raw()
{
    const Packing packing(decoder_flags);
    const int length = int(bits_per_sample);
    require(length >= 1 && packing.wordBytes <= 4 && packing.rowRounding < 0x100);
    require(((raw_width - 1) | packing.columnSwap) < raw_width);
    if (packing.maskedSides)
        masked_area = MaskedArea::Sides;
    int rowBytes = raw_width * length / 8;
    rowBytes += rowBytes & packing.rowRounding;

    const int evenRows = (raw_height + 1) / 2, run = packing.zeroAfterTenCells ? 10 : raw_width;
    WordBits bits = startPackedBits(*this, packing);
    for (int stored = 0; stored < raw_height; ++stored) {
        const int row = packing.interlaced ? stored % evenRows * 2 + stored / evenRows : stored;
        if (packing.fieldsApart && row == 1) {
            seek(oddFieldPlace(*this, packing, rowBytes));
            bits = startPackedBits(*this, packing);
        }
        for (int col = 0; col < raw_width; col += run) {
            const int end = col + run;
            unpackCells(bits, length, packing.columnSwap, raw_row(row), col, std::min(end, raw_width));
            if (packing.zeroAfterTenCells && end <= raw_width && bits.takeByte() != 0)
                data_errors += row < top_margin + height && end <= left_margin + width;
        }
        ran_out |= bits.cut();
        poll();
        bits.skip(8 * rowBytes - raw_width * length);
    }
}

// decoder_flags is the number of unused low bits.
void RAW::unpacked_load_raw()
{
    require(decoder_flags < 16);
    // Like LibRaw, we never count a cell from these makers as an error, however far above the white level it
    // is.
    int bits = make == "Nikon" || make == "Hasselblad" ? 16 : 1;
    while (bits < 16 && 1u << bits < maximum)
        ++bits;
    const int visibleColumns = std::min(width, raw_width - left_margin);
    for (int row = 0; row < raw_height; ++row) {
        uint16_t* const cells = raw_row(row);
        read_shorts(cells, size_t(raw_width));
        if (decoder_flags)
            shiftDown(cells, raw_width, int(decoder_flags));
        if (row >= top_margin && row < top_margin + height)
            count_errors(cells + left_margin, visibleColumns, uint16_t((1 << bits) - 1));
        poll();
    }
}

void RAW::eight_bit_load_raw()
{
    maximum = curve[0xFF];
    if (model.compare(0, 3, "DC2") != 0)
        masked_area = MaskedArea::Sides;
    std::vector<uint8_t> bytes(raw_width);
    for (int row = 0; row < raw_height; ++row) {
        read_bytes(bytes.data(), bytes.size());
        std::transform(bytes.begin(), bytes.end(), raw_row(row),
                       [this](uint8_t byte) { return curve[byte]; });
        poll();
    }
}

// The high bytes of four 10-bit cells, then a byte with their low bits.
void RAW::nokia_load_raw()
{
    maximum = 0x3FF;
    masked_area = MaskedArea::Top;
    const int rowBytes = (raw_width * 5 + 1) / 4, reversal = byte_order == littleEndian ? 3 : 0;
    std::vector<uint8_t> bytes(rowBytes + 8);
    for (int row = 0; row < raw_height; ++row) {
        read_bytes(bytes.data(), size_t(rowBytes));
        uint16_t* const cells = raw_row(row);
        for (int col = 0; col < raw_width; ++col) {
            const int group = col / 4 * 5, place = col & 3;
            const int lowBits = bytes[(group + 4) ^ reversal] >> 2 * place & 3;
            cells[col] = uint16_t(bytes[(group + place) ^ reversal] << 2 | lowBits);
        }
        poll();
    }
    if (make == "OmniVision" && hasOtherGreenDiagonals(*this))
        cfa_pattern = 0x4B4B4B4B;
}

// Three 10-bit cells in a word. They are shifted right by four columns: the first four of a stored row belong
// at the end of the row two above.
void RAW::canon_rmf_load_raw()
{
    require(raw_width >= 4 && raw_height >= 2);
    maximum = curve[0x3FF];
    for (int row = 0; row < raw_height; ++row) {
        uint16_t* const cells = raw_row(row);
        uint16_t* const endAbove = raw_row((row + raw_height - 2) % raw_height) + raw_width;
        for (int stored = 0; stored + 2 < raw_width; stored += 3) {
            const uint32_t word = get4();
            for (int i = 0, col = stored - 4; i < 3; ++i, ++col)
                (col < 0 ? endAbove : cells)[col] = curve[word >> (10 * i + 2) & 0x3FF];
        }
        poll();
    }
}
