// Pentax's compressed files. The maker note holds their Huffman codes.
#include "libtvk/raw/decoders/shared/bitstream.h"
#include "libtvk/raw/decoders/shared/pairrows.h"

namespace {

// The code of each difference length, in the highest of 12 bits, then the lengths of the codes.
HuffmanTable readCodes(RAW& raw)
{
    const int width = 12, size = 1 << width;
    raw.seek(raw.maker_data_offset);
    std::vector<uint16_t> codes((raw.get2() + 12) & 15);
    raw.skip(12);
    raw.read_shorts(codes.data(), codes.size());
    std::vector<uint16_t> entries(size);
    for (size_t symbol = 0; symbol < codes.size(); ++symbol) {
        const int length = raw.get1();
        RAW::require(length >= 0 && length <= width, "A code table of the sensor data is damaged");
        const int last = (codes[symbol] + (size >> length) - 1) & (size - 1);
        for (int i = codes[symbol]; i <= last; ++i)
            entries[i] = uint16_t(length << 8 | symbol);
    }
    return HuffmanTable(width, std::move(entries));
}

}  // namespace

void RAW::pentax_load_raw()
{
    const HuffmanTable table = readCodes(*this);
    seek(data_offset);
    decodePairRows(*this, table);
}
