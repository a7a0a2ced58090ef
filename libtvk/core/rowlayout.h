// Turns rows as they lie in a file into rows of a bitmap.
#pragma once

#include "module.h"

struct RowLayout {
    int Type = 0;        // of the bitmap: one bit, grey (also for palette indexes), RGB, RGBA or CMYK
    int PixelBytes = 0;  // of the bitmap, 0 for one bit
    int Order[4] = {0, 1, 2, 3};  // place of each stored channel in the bitmap's pixel
    bool Merges = false;          // one stored row holds only a part of each pixel
    // plane counts only when rows merge.
    void (*Convert)(const RowLayout& layout, const _ld_info& info, int plane, const unsigned char* stored,
                    unsigned char* row, int pixels) = nullptr;
};

// The place of each stored channel among red, green, blue and alpha.
const int* tvkChannelOrder(uint32_t flags, int channels, bool planes);
// False for depths that no loop knows.
bool tvkFindRowLayout(const _ld_info& info, RowLayout* layout);
// Stored rows are the bitmap's rows.
bool tvkIsCopy(const RowLayout& layout);
// Bytes that so many pixels of all planes take in the file.
int64_t tvkStoredBytes(const _ld_info& info, int64_t pixels);

// Three bytes a pixel, the first and the last one exchanged.
void tvkSwapThree(const unsigned char* from, unsigned char* to, int pixels);
// Four bytes a pixel; places[i] is where byte i goes.
void tvkMoveFour(const unsigned char* from, unsigned char* to, int pixels, const int places[4]);
