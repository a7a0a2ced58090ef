#include "module.h"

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
#define SAME(n) (n)
#define REVERSED(n)                                                                              \
    (((n)&1) << 7 | ((n)&2) << 5 | ((n)&4) << 3 | ((n)&8) << 1 | ((n)&16) >> 1 | ((n)&32) >> 3 | \
     ((n)&64) >> 5 | ((n)&128) >> 7)

const unsigned char BitRevTable[256] = {ALL(REVERSED)};
const unsigned char NoBitRevTable[256] = {ALL(SAME)};
