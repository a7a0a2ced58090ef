// The sensor data of X3F files, three signed values for each pixel, and the previews that are not JPEG.
#include "libtvk/raw/foveon/codes.h"

namespace {

const char* const damagedCodes = "A code table of the sensor data is damaged";
const int symbols = 1024;

class CodeTree {
public:
    // A word for each symbol: the length of its code in the highest 5 bits, the code in the lowest.
    CodeTree(RAW& raw, size_t symbolCount) : m_codes(symbolCount)
    {
        for (uint32_t& code : m_codes)
            code = raw.get4();
        raw.poll();
        foveon_decoder(0);
    }

    int next(MsbBitReader& bits) const
    {
        const Node* node = m_nodes.data();
        uint32_t ahead = bits.peek(32);
        int length = 0;
        for (; node->branch[0]; ++length, ahead <<= 1)
            node = &m_nodes[node->branch[ahead >> 31]];
        bits.skip(length);
        return node->leaf;
    }

private:
    struct Node {
        uint16_t branch[2], leaf;
    };

    // Adds the node for this code prefix, and its subtree.
    uint16_t foveon_decoder(uint32_t code)
    {
        const size_t index = m_nodes.size();
        RAW::require(index < 2 * symbols, damagedCodes);
        m_nodes.push_back({});
        const auto found = std::find(m_codes.begin(), m_codes.end(), code);
        const uint32_t length = code >> 27;
        if (code != 0 && found != m_codes.end()) {
            m_nodes[index].leaf = uint16_t(found - m_codes.begin());
        } else if (length <= 26) {
            for (const uint32_t bit : {0, 1}) {
                const uint16_t child = foveon_decoder((length + 1) << 27 | (code & 0x3FFFFFF) << 1 | bit);
                m_nodes[index].branch[bit] = child;
            }
        }
        return uint16_t(index);
    }

    std::vector<uint32_t> m_codes;
    std::vector<Node> m_nodes;
};

void decodePackedRows(RAW& raw, const uint16_t* differences)
{
    for (int row = 0; row < raw.height; ++row) {
        RawPixel pixel = {};
        for (int col = 0; col < raw.width; ++col) {
            const uint32_t indexes = raw.get4();
            for (int c = 0; c < 3; ++c)
                pixel[c] = uint16_t(pixel[c] + differences[indexes >> (20 - 10 * c) & (symbols - 1)]);
            raw.image_row(row)[col] = pixel;
        }
        raw.poll();
    }
}

// Each row begins with a new word. In previews, and in sensor data before the SD14, a row that fills its last
// word is followed by a padding word.
void skipToNextRow(MsbBitReader& bits, bool alwaysPadded)
{
    bits.seek(uint64_t(bits.position() + 31 + alwaysPadded) / 32 * 32);
}

void decodeCodedRows(RAW& raw, const uint16_t* differences)
{
    const CodeTree tree(raw, symbols);
    const bool alwaysPadded = raw.model.size() < 2 || strtol(raw.model.c_str() + 2, nullptr, 10) < 14;
    MsbBitReader bits(*raw.input);
    for (int row = 0; row < raw.height; ++row) {
        if (row > 0)
            skipToNextRow(bits, alwaysPadded);
        int64_t levels[3] = {};
        for (int col = 0; col < raw.width; ++col) {
            for (int c = 0; c < 3; ++c) {
                levels[c] += int16_t(differences[tree.next(bits)]);
                raw.data_errors += levels[c] < -0x10000 || levels[c] > 0xFFFF;
                raw.image_row(row)[col][c] = uint16_t(levels[c]);
            }
        }
        raw.ran_out |= bits.cut();
        raw.poll();
    }
}

}  // namespace

// For each length of a difference, the length of its code and the code in the highest bits of a byte.
HuffmanTable foveon_huff(RAW& raw)
{
    std::vector<uint16_t> entries(256);
    for (int symbol = 0; symbol <= 12; ++symbol) {
        const int length = raw.get1(), code = raw.get1();
        raw.poll();
        const int run = length >= 1 && length <= 8 ? 256 >> length : 0;
        RAW::require(code + run <= 256, damagedCodes);
        std::fill_n(entries.begin() + code, run, uint16_t(length << 8 | symbol));
    }
    raw.skip(2);
    return HuffmanTable(8, std::move(entries));
}

// The symbols are indexes into a table of differences. With decoder_flags three of them share a word.
void RAW::foveon_sd_load_raw()
{
    uint16_t differences[symbols];
    read_shorts(differences, symbols);
    (decoder_flags ? decodePackedRows : decodeCodedRows)(*this, differences);
}

// The first word is the byte length of an uncompressed row, or 0 if pixels are coded as differences from
// their left neighbour.
std::vector<unsigned char> RAW::foveon_thumb()
{
    const uint64_t storedBytes = get4(), rowBytes = 3 * uint64_t(preview_width);
    const uint64_t leastRowBits = storedBytes ? 8 * storedBytes : rowBytes;
    require((storedBytes == 0 || storedBytes >= rowBytes) &&
                leastRowBits * uint64_t(preview_height) <= 8 * input->left(),
            "The preview is damaged");
    std::vector<unsigned char> pixels(rowBytes * size_t(preview_height));
    if (storedBytes) {
        for (size_t row = 0; row < pixels.size(); row += rowBytes)
            std::copy_n(input->take(storedBytes), rowBytes, &pixels[row]);
        return pixels;
    }
    const CodeTree tree(*this, 256);
    MsbBitReader bits(*input);
    for (size_t row = 0; row < pixels.size(); row += rowBytes) {
        if (row > 0)
            skipToNextRow(bits, true);
        for (size_t i = 0; i < rowBytes; ++i)
            pixels[row + i] = uint8_t(tree.next(bits) + (i < 3 ? 0 : pixels[row + i - 3]));
        ran_out |= bits.cut();
        poll();
    }
    return pixels;
}

void RAW::foveon_dp_load_raw()
{
    skip(8);
    const HuffmanTable table = foveon_huff(*this);
    const int64_t lengths[3] = {get4(), get4(), get4()};
    int64_t offset = 48;
    for (int c = 0; c < 3; ++c) {
        seek(data_offset + offset);
        decodeFoveonPlane(*this, table, height, width,
                          [&](int row, int col, uint16_t value) { image_row(row)[col][c] = value; });
        offset = (offset + lengths[c] + 15) / 16 * 16;
    }
}
