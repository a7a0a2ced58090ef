/*
 * Decodes the calibration store of an X3F file into one string of bytes and answers lookups by
 * name from it. foveon_load_camf picks the decoder by the kind in the header. Each lookup then
 * walks the chain of blocks anew and follows offsets that count from the start of the block. These
 * offsets come from the file, so they are read through wordAt and textAt, which accept any place.
 */
#include "libtvk/raw/foveon/camf.h"

#include "libtvk/raw/foveon/codes.h"

namespace {

const char* const damaged = "The calibration of the sensor is damaged";

std::string readScrambled(RAW& raw, uint32_t state)
{
    // Checked before allocating, so a false length cannot claim more memory than the input has
    // bytes.
    RAW::require(raw.maker_data_length <= raw.input->left(), damaged);
    std::string bytes(raw.maker_data_length, '\0');
    raw.read_bytes(bytes.data(), bytes.size());
    for (char& byte : bytes) {
        state = (state * 1597 + 51749) % 244944;
        // These two lines compute state * 256 / 244944 without a division, which gives 0 to 255.
        // From a starting state of 0, the first state is 51749 and the first byte is XORed with
        // 54.
        const uint32_t part = uint32_t(uint64_t(state) * 301593171 >> 24);
        byte ^= char(((((state << 8) - part) >> 1) + part) >> 17);
    }
    return bytes;
}

// Coded like a picture; every two 12-bit values make three bytes.
std::string readCompressed(RAW& raw, uint32_t columns, uint32_t rows)
{
    RAW::require(columns >= 2 && columns <= INT32_MAX && rows <= INT32_MAX, damaged);
    // A coded value takes at least one bit, so more than 8 values per remaining byte cannot be
    // real.
    RAW::require(uint64_t(columns) * rows / 8 <= std::min<size_t>(raw.maker_data_length, raw.input->left()),
                 damaged);
    const HuffmanTable table = foveon_huff(raw);
    raw.skip(4);
    std::string bytes;
    uint16_t first = 0;
    decodeFoveonPlane(raw, table, int(rows), int(columns), [&](int, int col, uint16_t value) {
        // 0xABC and 0xDEF become the bytes AB CD EF. With an odd number of columns, the last value
        // of each row is dropped.
        if (col & 1)
            bytes += {char(first >> 4), char(first << 4 | value >> 8), char(value)};
        first = value;
    });
    return bytes;
}

}  // namespace

Camf Camf::foveon_load_camf(RAW& raw)
{
    enum { Scrambled = 2, Compressed = 4 };
    Camf camf;
    if (raw.maker_data_length == 0)
        return camf;
    raw.seek(raw.maker_data_offset);
    const uint32_t kind = raw.get4();
    raw.skip(8);
    const uint32_t columns = raw.get4(), rows = raw.get4();
    // For this kind the last word of the header is the starting state, not a number of rows.
    if (kind == Scrambled)
        camf.m_bytes = readScrambled(raw, rows);
    else if (kind == Compressed)
        camf.m_bytes = readCompressed(raw, columns, rows);
    return camf;
}

uint32_t Camf::wordAt(size_t place) const
{
    uint8_t word[4];
    ByteReader(m_bytes.data(), m_bytes.size()).at(place).copy(word, sizeof word);
    return ByteReader(word, sizeof word).le32();
}

std::string_view Camf::textAt(size_t place) const
{
    const size_t longest = 256;
    // Limiting the place keeps substr from throwing. The view points into m_bytes, so it must not
    // outlive the store.
    const std::string_view text = std::string_view(m_bytes).substr(std::min(place, m_bytes.size()), longest);
    const size_t end = text.find('\0');
    return text.substr(0, end == text.npos ? 0 : end);
}

// A block has its length at 8, and the offsets of its name and its data at 12 and 16.
std::vector<size_t> Camf::blocksNamed(char kind, std::string_view name) const
{
    const size_t headBytes = 20;
    std::vector<size_t> blocks;
    for (size_t block = 0; block + headBytes <= m_bytes.size() && m_bytes.compare(block, 3, "CMb") == 0;) {
        if (m_bytes[block + 3] == kind && textAt(block + wordAt(block + 12)) == name)
            blocks.push_back(block);
        // Advancing by at least a header ensures that the walk ends even if a stored length is 0.
        block += std::max<size_t>(wordAt(block + 8), headBytes);
    }
    return blocks;
}

std::optional<std::string_view> Camf::foveon_camf_param(std::string_view blockName,
                                                        std::string_view name) const
{
    for (const size_t block : blocksNamed('P', blockName)) {
        const size_t data = block + wordAt(block + 16), texts = block + wordAt(data + 4);
        const size_t room = std::min<size_t>(wordAt(block + 8), m_bytes.size() - block);
        // Entry i has the offsets of its name and its text at data + 8 * i. The count is capped by
        // the number of 8-byte entries that fit the block.
        for (size_t i = 1; i <= std::min<size_t>(wordAt(data), room / 8); ++i)
            if (textAt(texts + wordAt(data + 8 * i)) == name)
                return textAt(texts + wordAt(data + 8 * i + 4));
    }
    return {};
}

Camf::Matrix Camf::foveon_camf_matrix(std::string_view name) const
{
    const std::vector<size_t> blocks = blocksNamed('M', name);
    if (blocks.empty())
        return {};
    const size_t data = blocks[0] + wordAt(blocks[0] + 16), first = blocks[0] + wordAt(data + 8);
    const uint32_t type = wordAt(data), dimensions = wordAt(data + 4);
    if (dimensions > 3)
        return {};
    Matrix matrix;
    // A double, because the product of three 32-bit sizes can overflow an integer. The file lists
    // the outermost size first: 8, 10, 3 is stored as {3, 10, 8}.
    double count = 1;
    for (size_t i = 1; i <= dimensions; ++i)
        count *= double(matrix.size[dimensions - i] = wordAt(data + 12 * i));
    const size_t elementBytes = type == 0 || type == 6 ? 2 : 4;
    if (count > double(m_bytes.size() / 4) || first + size_t(count) * elementBytes > m_bytes.size())
        return {};
    // A 2-byte element is the low half of the word read at its place; the mask drops the rest.
    for (size_t i = 0; i < size_t(count); ++i)
        matrix.elements.push_back(wordAt(first + i * elementBytes) & (elementBytes == 2 ? 0xFFFF : ~0u));
    return matrix;
}
