/*
 * Gathers palette changes from three kinds of chunks into one list in line order and replays them
 * line by line. Whole palettes and single changes, packed or plain, end up as the same entries.
 * The replay cursor only moves forward, so reading has to be finished before the first line is
 * asked for.
 */
#include "libtvk/formats/iff/linecolours.h"

#include <algorithm>

#include "libtvk/core/io/bitreader.h"

namespace {

const uint32_t palettes = be32Of("SHAM"), olderPalettes = be32Of("CTBL"), changes = be32Of("PCHG");

// Follows a tree of words from its end. A 1 leads to the word itself, which is a byte or the distance to
// another word, and a 0 to the word before it, which ends the code only when it is marked as a byte.
std::vector<uint8_t> unpack(ByteReader& in)
{
    const uint32_t treeSize = in.be32(), size = in.be32();
    const size_t mostCompressed = 8;
    std::vector<int> tree;
    for (uint32_t i = 0; i + 1 < treeSize && !in.cut(); i += 2)
        tree.push_back(int16_t(in.be16()));
    std::vector<uint8_t> bytes;
    // Each byte costs at least one bit, so 10 packed bytes cannot give 88, and such a size is
    // refused.
    if (tree.empty() || size / mostCompressed > in.left())
        return bytes;
    MsbBitReader bits(in);
    const int isByte = 0x100;
    for (int64_t place = int64_t(tree.size()) - 1; bytes.size() < size && !bits.cut();) {
        const bool isOne = bits.get(1);
        if (!isOne)
            --place;
        if (place < 0 || place >= int64_t(tree.size()))
            break;
        const int word = tree[size_t(place)];
        // With the tree {0x141, 0x42}, a 1 gives 0x42 and a 0 gives 0x41.
        if (isOne ? word >= 0 : word > 0 && word & isByte) {
            bytes.push_back(uint8_t(word));
            place = int64_t(tree.size()) - 1;
        } else if (isOne) {
            // Distances are negative and in bytes: -4 goes back two words.
            place += word / 2;
        }
    }
    return bytes;
}

}  // namespace

bool IffLineColours::isIn(uint32_t chunk)
{
    return chunk == palettes || chunk == olderPalettes || chunk == changes;
}

void IffLineColours::read(uint32_t chunk, ByteReader& in, int height)
{
    // The first chunk that yields changes wins; one that yields none leaves the next its chance.
    if (!m_changes.empty())
        return;
    if (chunk == changes)
        return readChanges(in);
    if (chunk == palettes)
        in.skip(2);  // version
    readPalettes(in, height);
}

void IffLineColours::addShort(int line, int index, int levels)
{
    Change change = {line, index, {}};
    // Spreads 4-bit levels over 0 to 255: 0x0F80 becomes 255, 136, 0. Higher bits are ignored, so
    // readLine can leave the index in them.
    for (int c = 0; c < 3; ++c)
        change.colour[c] = (unsigned char)((levels >> (8 - 4 * c) & 15) * 17);
    m_changes.push_back(change);
}

// Interlaced pictures have a palette for every second line.
void IffLineColours::readPalettes(ByteReader& in, int height)
{
    const int colours = 16, count = int(std::min<size_t>(in.left() / (2 * colours), size_t(height)));
    for (int i = 0; i < count; ++i)
        for (int index = 0; index < colours; ++index)
            addShort(int(int64_t(i) * height / count), index, in.be16());
}

void IffLineColours::readChanges(ByteReader& in)
{
    const int isCompressed = in.be16(), flags = in.be16(), first = int16_t(in.be16()), lines = in.be16();
    in.skip(5 * 2 + 2);  // counts and limits
    const std::vector<uint8_t> unpacked = isCompressed ? unpack(in) : std::vector<uint8_t>();
    ByteReader data(isCompressed ? unpacked.data() : in.data(), isCompressed ? unpacked.size() : in.left());
    // One bit per line, padded to 32 bits: 200 lines take 28 bytes. Lines with a 0 have no data.
    const uint8_t* const changed = data.take(size_t(lines + 31) / 32 * 4);
    const int isShort = 1;
    for (int i = 0; i < lines && changed && !data.cut(); ++i)
        if (changed[i / 8] & 0x80 >> i % 8)
            readLine(data, first + i, flags & isShort);
}

void IffLineColours::readLine(ByteReader& in, int line, bool isShort)
{
    if (isShort) {
        const int lower = in.u8(), upper = in.u8();  // how many of colours 0 to 15, and of 16 to 31
        for (int i = 0; i < lower + upper && !in.cut(); ++i) {
            const int value = in.be16();
            addShort(line, (value >> 12) + (i < lower ? 0 : 16), value);
        }
        return;
    }
    for (int i = in.be16(); i > 0 && !in.cut(); --i) {
        Change change = {line, in.be16(), {}};
        in.skip(1);  // alpha
        // The file stores red, blue, green.
        for (const int c : {0, 2, 1})
            change.colour[c] = in.u8();
        if (change.index < 256)
            m_changes.push_back(change);
    }
}

bool IffLineColours::change(int line, unsigned char* palette)
{
    const size_t before = m_next;
    // Also catches up on skipped lines and on negative ones. The palette needs room for 768 bytes,
    // as indices reach 255.
    for (; m_next < m_changes.size() && m_changes[m_next].line <= line; ++m_next)
        std::copy_n(m_changes[m_next].colour, 3, palette + 3 * m_changes[m_next].index);
    return m_next > before;
}
