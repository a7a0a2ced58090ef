// Converts rows from the layout of a file to that of a bitmap.
#pragma once

#include "libtvk/core/module.h"

struct RowLayout {
    int Type = 0;        // of the bitmap: one bit, grey (also for palette indexes), RGB, RGBA or CMYK
    int PixelBytes = 0;  // of the bitmap, 0 for one bit
    int Order[4] = {0, 1, 2, 3};  // place of each stored channel in the bitmap's pixel
    bool Merges = false;          // one stored row holds only a part of each pixel
    // `plane` is used only if Merges is set.
    void (*Convert)(const RowLayout& layout, const _ld_info& info, int plane, const unsigned char* stored,
                    unsigned char* row, int pixels) = nullptr;
};

// The place of each stored channel among red, green, blue and alpha.
const int* tvkChannelOrder(uint32_t flags, int channels, bool planes);
// Returns false for unsupported depths.
bool tvkFindRowLayout(const _ld_info& info, RowLayout* layout);
// Whether stored rows need no conversion.
bool tvkIsCopy(const RowLayout& layout);
// The stored size of this many pixels, over all planes.
int64_t tvkStoredBytes(const _ld_info& info, int64_t pixels);

void tvkMirrorRow(unsigned char* row, int pixels, int pixelBytes);
// Three bytes a pixel, the first and the last one exchanged.
void tvkSwapThree(const unsigned char* from, unsigned char* to, int pixels);
// Four bytes a pixel; places[i] is where byte i goes.
void tvkMoveFour(const unsigned char* from, unsigned char* to, int pixels, const int places[4]);

// Convert between a byte of eight pixels (most significant bit first) and the lowest bits of eight bytes.
inline uint64_t tvkSpreadBits(unsigned char byte)
{
    return byte * 0x8040201008040201u >> 7 & 0x0101010101010101u;
}
inline unsigned char tvkGatherBits(uint64_t bytes)
{
    return (unsigned char)((bytes & 0x0101010101010101u) * 0x8040201008040201u >> 56);
}
