#include "libtvk/core/bitmap/bitruns.h"

#include <algorithm>
#include <cstring>

#include "libtvk/core/module.h"

// Both handle the leading bits up to a byte boundary, then whole bytes, then the trailing bits.

void tvkCopyBits(const uint8_t* from, int fromX, uint8_t* to, int toX, int count)
{
    for (; count > 0 && toX % 8; --count)
        tvkCleanAndSetBitAtBuffer(to, toX++, tvkGetBitAtBuffer(from, fromX++));
    from += fromX / 8;
    to += toX / 8;
    const int shift = fromX % 8, bytes = count / 8;
    if (shift == 0)
        memcpy(to, from, size_t(bytes));
    else
        for (int i = 0; i < bytes; ++i)
            to[i] = uint8_t(from[i] << shift | from[i + 1] >> (8 - shift));
    for (int x = bytes * 8; x < count; ++x)
        tvkCleanAndSetBitAtBuffer(to, x, tvkGetBitAtBuffer(from, shift + x));
}

void tvkFillBits(uint8_t* row, int x, int count, int bit)
{
    for (; count > 0 && x % 8; --count)
        tvkCleanAndSetBitAtBuffer(row, x++, bit);
    memset(row + x / 8, bit ? 255 : 0, size_t(std::max(count, 0) / 8));
    for (x += count / 8 * 8, count %= 8; count > 0; --count)
        tvkCleanAndSetBitAtBuffer(row, x++, bit);
}

int GetBitsPerColors(int colours)
{
    int bits = 1;
    while (bits < 8 && colours > 1 << bits)
        ++bits;
    return bits;
}

int tvkIsLZWEnabled()
{
    return 1;
}

#define FOUR(f, n) f(n), f(n + 1), f(n + 2), f(n + 3)
#define SIXTEEN(f, n) FOUR(f, n), FOUR(f, n + 4), FOUR(f, n + 8), FOUR(f, n + 12)
#define SIXTYFOUR(f, n) SIXTEEN(f, n), SIXTEEN(f, n + 16), SIXTEEN(f, n + 32), SIXTEEN(f, n + 48)
#define ALL(f) SIXTYFOUR(f, 0), SIXTYFOUR(f, 64), SIXTYFOUR(f, 128), SIXTYFOUR(f, 192)
#define REVERSED(n)                                                                              \
    (((n)&1) << 7 | ((n)&2) << 5 | ((n)&4) << 3 | ((n)&8) << 1 | ((n)&16) >> 1 | ((n)&32) >> 3 | \
     ((n)&64) >> 5 | ((n)&128) >> 7)

const unsigned char BitRevTable[256] = {ALL(REVERSED)};
