// For formats that store the leftmost pixel in the lowest bits of a byte.
#pragma once

#include "libtvk/formats-special/shared/raster.h"

// Reverses the order of the 1, 2 or 4-bit pixels in a byte.
inline uint8_t mirrorPixels(int byte, int bits)
{
    int mirrored = 0;
    for (int at = 0; at < 8; at += bits)
        mirrored = mirrored << bits | (byte >> at & ((1 << bits) - 1));
    return uint8_t(mirrored);
}

// A RowChange for one-bit rows.
inline void mirrorBits(ByteReader& stored, uint8_t* row)
{
    while (stored.left() > 0)
        *row++ = BitRevTable[stored.u8()];
}
