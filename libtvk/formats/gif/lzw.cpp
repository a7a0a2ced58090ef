/*
 * Turns LZW codes into rows of pixels and back. When decoding, sub-blocks are joined in a buffer,
 * a bit reader cuts codes from it, and a table of strings spells out the pixels that go to the row
 * feeder. When encoding, the longest string already in the table is searched for pixel by pixel,
 * and its code is packed into bits and sub-blocks. The data do not say how wide a code is, so both
 * directions must widen codes and restart the table at exactly the same moments.
 */
#include "libtvk/formats/gif/lzw.h"

#include <algorithm>
#include <memory>

#include "libtvk/core/io/bitreader.h"
#include "libtvk/formats/shared/lzwstrings.h"

namespace {

const int longestCode = lzwLongestCode;
const int mostCodes = 1 << longestCode;

// Joins the sub-blocks in a small, reused buffer: fresh memory for all of them costs as much time as decoding
// them.
class JoinedBlocks {
public:
    explicit JoinedBlocks(_tvk_iostream_* stream) : m_blocks(stream) {}
    ~JoinedBlocks()  // leaves the stream behind the last block
    {
        while (m_blocks.next()) {
        }
    }

    // Refills the buffer and returns a reader that continues at bit `position` of the previous reader.
    LsbBitReader readOn(int64_t position)
    {
        // Drops the bytes read completely and keeps the rest, so `position` must come from the
        // last reader made here. At position 803, 100 bytes go and the new reader skips 3 bits.
        const size_t used = size_t(position / 8), longestBlock = 255;
        m_size -= used;
        memmove(m_bytes, m_bytes + used, m_size);
        // Room for the longest block is checked first, because next() takes the block from the
        // file and it would be lost if it did not fit.
        for (; m_size + longestBlock <= sizeof m_bytes && m_blocks.next(); m_size += size_t(m_blocks.size()))
            memcpy(m_bytes + m_size, m_blocks.data(), size_t(m_blocks.size()));
        LsbBitReader reader(m_bytes, m_size);
        reader.skip(int(position % 8));
        return reader;
    }

private:
    GifBlocks m_blocks;
    unsigned char m_bytes[1 << 13];
    size_t m_size = 0;
};

// Each code stands for the string of an earlier code and one pixel more.
struct Strings {
    uint16_t before[mostCodes], length[mostCodes];
    unsigned char first[mostCodes], last[mostCodes];

    explicit Strings(int pixels)
    {
        for (int i = 0; i < pixels; ++i) {
            length[i] = 1;
            first[i] = last[i] = (unsigned char)i;
        }
    }

    void add(int code, int from, int pixel)
    {
        before[code] = uint16_t(from);
        length[code] = uint16_t(length[from] + 1);
        first[code] = first[from];
        last[code] = (unsigned char)pixel;
    }

    // Writes the string so that it ends at textEnd.
    const unsigned char* spell(int code, unsigned char* textEnd) const
    {
        // An entry knows only the one before it, so the pixels come out last to first.
        unsigned char* at = textEnd;
        for (int left = length[code]; left > 0; --left, code = before[code])
            *--at = last[code];
        return at;
    }
};

class CodeWriter {
public:
    explicit CodeWriter(_tvk_iostream_* stream) : m_file(stream->File) {}

    void write(int code, int width)
    {
        // The first code takes the lowest bits: codes 4 and 6 of three bits each give 4 | 6 << 3 =
        // 52.
        m_bits |= uint32_t(code) << m_count;
        for (m_count += width; m_count >= 8; m_count -= 8, m_bits >>= 8)
            writeByte();
    }

    void finish()
    {
        if (m_count > 0)
            writeByte();
        writeBlock();
        putc(0, m_file);
    }

private:
    void writeByte()
    {
        m_block[++m_size] = (unsigned char)m_bits;
        if (m_size == mostBytes)
            writeBlock();
    }

    void writeBlock()
    {
        m_block[0] = (unsigned char)m_size;
        // An empty block would be its length 0 alone, which ends the data too early.
        if (m_size > 0)
            fwrite(m_block, 1, size_t(m_size) + 1, m_file);
        m_size = 0;
    }

    static const int mostBytes = 254;

    FILE* m_file;
    uint32_t m_bits = 0;
    int m_count = 0;
    int m_size = 0;
    unsigned char m_block[mostBytes + 1];
};

}  // namespace

bool GifBlocks::next()
{
    // The size starts at -1, so 0 means that the end was met. Further calls then read nothing that
    // follows the blocks.
    if (m_size == 0)
        return false;
    m_size = std::max(getc(m_file), 0);
    m_size = int(fread(m_data, 1, size_t(m_size), m_file));
    return m_size > 0;
}

std::vector<int> tvkGifInterlace(int height)
{
    static const struct {
        int first, step;
    } passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
    // A height of 10 gives 0, 8, 4, 2, 6, 1, 3, 5, 7, 9.
    std::vector<int> order;
    for (const auto& pass : passes)
        for (int y = pass.first; y < height; y += pass.step)
            order.push_back(y);
    return order;
}

void DecodeGifLzw(_tvk_iostream_* stream, int codeSize, RowFeeder& rows)
{
    const int clear = 1 << codeSize, end = clear + 1;
    Strings strings(clear);
    JoinedBlocks blocks(stream);
    LsbBitReader codes = blocks.readOn(0);
    unsigned char text[mostCodes];
    int width = codeSize + 1, next = end + 1, previous = -1;
    while (!rows.done()) {
        if (codes.left() < width)
            codes = blocks.readOn(codes.position());
        int code = int(codes.get(width));
        if (code == end || codes.cut())
            return;
        if (code == clear) {
            // The old strings can stay: codes above `next` are refused, so an entry is written
            // again before it is used.
            width = codeSize + 1;
            next = end + 1;
            previous = -1;
            continue;
        }
        if (previous < 0) {
            code = code > end ? 0 : code;  // the table is still empty
        } else if (code > next) {
            return;  // damaged
        } else if (next < mostCodes) {
            // A code may refer to the entry that it is about to define.
            strings.add(next, previous, strings.first[code == next ? previous : code]);
            // With a code size of 2, codes grow from 3 to 4 bits when `next` becomes 8. A full
            // table gains no entries until the next clear code.
            if (++next == 1 << width && width < longestCode)
                ++width;
        }
        rows.put(strings.spell(code, text + mostCodes), strings.length[code]);
        previous = code;
    }
}

short CodeGifLzw(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info, int bits, bool interlaced)
{
    const int codeSize = std::max(bits, 2), clear = 1 << codeSize, end = clear + 1;
    const std::vector<int> order = interlaced ? tvkGifInterlace(context->Height) : std::vector<int>();
    LzwStrings strings;
    CodeWriter out(stream);
    int width = codeSize + 1, next = end + 1, before = -1;
    // The width is tested before the new string is named, because the decoder can add that string
    // only after the following code.
    const auto write = [&](int code) {
        out.write(code, width);
        if (next == 1 << width && width < longestCode)
            ++width;
    };
    putc(codeSize, stream->File);
    write(clear);
    for (int y = 0; y < context->Height; ++y) {
        if (const short stop = WriteBlock(context, interlaced ? order[size_t(y)] : -1, 1))
            return stop;
        for (int x = 0; x < context->Width; ++x) {
            const int pixel = info.Buffer[x];
            if (before < 0) {
                before = pixel;
                continue;
            }
            uint32_t& slot = strings.find(uint32_t(before), uint32_t(pixel));
            if (slot != LzwStrings::unnamed) {
                before = LzwStrings::codeIn(slot);
                continue;
            }
            write(before);
            if (next < mostCodes) {
                slot = LzwStrings::name(uint32_t(before), uint32_t(pixel), next++);
            } else {
                // The clear code still has the old width, since the decoder narrows its codes only
                // after reading it.
                write(clear);
                strings.clear();
                width = codeSize + 1;
                next = end + 1;
            }
            before = pixel;
        }
    }
    write(before);
    write(end);
    out.finish();
    putc(';', stream->File);
    return tvkOk;
}
