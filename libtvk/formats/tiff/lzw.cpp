// LZW. A string of the table is always a piece of what has been decoded already, so the table only says where
// each one stands.
#include <algorithm>
#include <cstdint>
#include <cstring>

#include "libtvk/formats/tiff/codecs.h"

namespace {

const int clearCode = 256, endCode = 257, firstFree = 258, tableSize = 4096;
const int leastWidth = 9, mostWidth = 12;

// Codes of changing width. The byte with the first bits is the first one in both orders.
template <bool lowBitsFirst>
class CodeReader {
public:
    explicit CodeReader(const TiffCoded& coded) : m_at(coded.data), m_end(coded.data + coded.size) {}

    int take(int width)  // -1 at the end
    {
        if (m_count < width) {
            refill();
            if (m_count < width)
                return -1;
        }
        m_count -= width;
        int code;
        if (lowBitsFirst) {
            code = int(m_bits & ((1u << width) - 1));
            m_bits >>= width;
        } else {
            code = int(m_bits >> (64 - width));
            m_bits <<= width;
        }
        return code;
    }

private:
    void refill()
    {
        if (m_end - m_at >= 8) {
            uint64_t next;
            memcpy(&next, m_at, 8);
            m_bits |= lowBitsFirst ? next << m_count : __builtin_bswap64(next) >> m_count;
            m_at += (63 - m_count) >> 3;
            m_count |= 56;
            return;
        }
        for (; m_count <= 56 && m_at < m_end; m_count += 8) {
            const uint64_t byte = *m_at++;
            m_bits |= lowBitsFirst ? byte << m_count : byte << (56 - m_count);
        }
    }

    const unsigned char *m_at, *m_end;
    uint64_t m_bits = 0;
    int m_count = 0;
};

// Most strings are short. What is written behind them is overwritten by the next ones.
inline void copyString(const unsigned char* from, unsigned char* to, size_t length, size_t left)
{
    const size_t step = 16;
    if (length + step > left) {
        memcpy(to, from, length);
        return;
    }
    for (size_t i = 0; i < length; i += step) {
        unsigned char piece[step];
        memcpy(piece, from + i, step);
        memcpy(to + i, piece, step);
    }
}

template <bool lowBitsFirst>
size_t decode(const TiffCoded& coded, const TiffRoom& room)
{
    struct String {
        const unsigned char* from;
        size_t length;
    } strings[tableSize];
    unsigned char bytes[256 + 16];
    for (int i = 0; i < 256; ++i) {
        bytes[i] = (unsigned char)i;
        strings[i] = {bytes + i, 1};
    }
    // Codes grow when the last one of a width is near: the old programs waited for one more.
    const int reserve = lowBitsFirst ? 0 : 1;
    CodeReader<lowBitsFirst> codes(coded);
    unsigned char* at = room.data;
    unsigned char* previous = at;  // where the last string begins; at itself when there is none
    unsigned char* const end = at + room.size;
    int width = leastWidth, next = firstFree, grows = (1 << width) - reserve;
    while (at < end) {
        const int code = codes.take(width);
        if (code == clearCode) {
            width = leastWidth;
            next = firstFree;
            grows = (1 << width) - reserve;
            previous = at;
            continue;
        }
        if (code < 0 || code == endCode)
            break;
        // The new string is the last one with the first byte of this one, which will stand right behind it.
        const bool adds = previous < at && next < tableSize;
        if (adds)
            strings[next] = {previous, size_t(at - previous) + 1};
        previous = at;
        if (code > next || (code == next && !adds))
            break;
        const String string = strings[code];
        const size_t left = size_t(end - at), length = std::min(string.length, left);
        const bool endsHere = code == next && length == string.length;
        copyString(string.from, at, length - endsHere, left);
        if (endsHere)
            at[length - 1] = *at;
        at += length;
        if (adds && ++next >= grows && width < mostWidth) {
            ++width;
            grows = (1 << width) - reserve;
        }
    }
    return size_t(at - room.data);
}

}  // namespace

bool tvkIsTiffLzw(const TiffCoded& coded)
{
    return coded.size >= 2 && coded.data[0] == 0x80 && coded.data[1] < 0x80;
}

bool tvkIsOldTiffLzw(const TiffCoded& coded)
{
    return coded.size >= 2 && coded.data[0] == 0 && coded.data[1] & 1;
}

size_t LzwDecode(const TiffCoded& coded, const TiffRoom& room)
{
    return decode<false>(coded, room);
}

size_t LzwDecodeCompat(const TiffCoded& coded, const TiffRoom& room)
{
    return decode<true>(coded, room);
}
