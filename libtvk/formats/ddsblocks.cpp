/*
 * Decodes textures in blocks of 4 x 4 pixels to 32-bit pixels. DDSExtract chooses a block size and
 * decoder by FourCC, decodes each block into a small buffer and copies its four rows to their
 * place in a band as wide as the picture's blocks. Each finished band goes to a RowFeeder. The
 * three decoders share decodeColours, and two of them then replace its alpha.
 */
#include "ddsblocks.h"

#include <algorithm>

namespace {

typedef unsigned char Pixels[16][4];  // R,G,B,A, row by row

struct BlockKind {
    size_t bytes;
    void (*decode)(const unsigned char* block, Pixels pixels);
};

// Two colours of 5-6-5 bits and for each pixel the number of one of them or of a mixture.
void decodeColours(const unsigned char* block, bool canBeClear, Pixels pixels)
{
    const int words[2] = {block[0] | block[1] << 8, block[2] | block[3] << 8};
    // If the first colour is not greater than the second, a DXT1 block has a transparent entry and
    // only one mixture.
    const bool hasClear = canBeClear && words[0] <= words[1];
    int colours[4][4];
    for (int i = 0; i < 2; ++i) {
        const int red = words[i] >> 11, green = words[i] >> 5 & 63, blue = words[i] & 31;
        colours[i][0] = red << 3 | red >> 2;
        colours[i][1] = green << 2 | green >> 4;
        colours[i][2] = blue << 3 | blue >> 2;
        colours[i][3] = 255;
    }
    for (int c = 0; c < 4; ++c) {
        const int a = colours[0][c], b = colours[1][c];
        // For 90 and 30 the mixtures are 70 and 50, or the average 60 in a block with a
        // transparent entry.
        colours[2][c] = hasClear ? (a + b) / 2 : (2 * a + b + 1) / 3;
        colours[3][c] = (a + 2 * b + 1) / 3;
    }
    colours[3][3] = hasClear ? 0 : 255;
    for (int i = 0; i < 16; ++i) {
        // Pixel 6 has its number in byte 5, bits 4 and 5.
        const int* const colour = colours[block[4 + i / 4] >> 2 * (i % 4) & 3];
        std::copy(colour, colour + 4, pixels[i]);
    }
}

void decodeDxt1(const unsigned char* block, Pixels pixels)
{
    decodeColours(block, true, pixels);
}

void decodeDxt3(const unsigned char* block, Pixels pixels)
{
    // The colours are in the second half of the block. They are decoded first because that sets
    // alpha to 255.
    decodeColours(block + 8, false, pixels);
    for (int i = 0; i < 16; ++i)
        pixels[i][3] = (unsigned char)((block[i / 2] >> 4 * (i % 2) & 15) * 17);
}

// Two alphas and for each pixel the number of one of them or of a mixture.
void decodeDxt5(const unsigned char* block, Pixels pixels)
{
    decodeColours(block + 8, false, pixels);
    const int a = block[0], b = block[1];
    // For 255 and 0 the six mixtures run from 219 down to 36 and replace the 255 in the last
    // place. With only four, the last two places stay 0 and 255.
    const int mixtures = a > b ? 6 : 4, parts = mixtures + 1;
    int alphas[8] = {a, b, 0, 0, 0, 0, 0, 255};
    for (int i = 1; i <= mixtures; ++i)
        alphas[i + 1] = ((parts - i) * a + i * b + parts / 2) / parts;
    uint64_t numbers = 0;
    for (int i = 0; i < 6; ++i)
        numbers |= uint64_t(block[2 + i]) << 8 * i;
    // Pixel 5 takes bits 15 to 17, which lie in two bytes; hence the single 48-bit number.
    for (int i = 0; i < 16; ++i)
        pixels[i][3] = (unsigned char)alphas[numbers >> 3 * i & 7];
}

BlockKind findKind(uint32_t fourCC)
{
    if (fourCC == le32Of("DXT1"))
        return {8, decodeDxt1};
    if (fourCC == le32Of("DXT5"))
        return {16, decodeDxt5};
    return {16, decodeDxt3};
}

}  // namespace

short DDSExtract(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, uint32_t fourCC)
{
    info->NumberOfPlanes = 1;
    info->BitsPerPlane = 32;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;

    RowFeeder rows(context, *info);
    const BlockKind kind = findKind(fourCC);
    // A block is 16 bytes wide in the band. A width of 10 needs three blocks, so rows are 48 bytes
    // apart.
    const size_t across = (size_t(info->Width) + 3) / 4, rowBytes = across * 16;
    std::vector<unsigned char> band(4 * rowBytes);
    ByteReader in(stream);
    // A row of blocks is decoded only if all of it is left in the data.
    while (!rows.done() && in.left() >= across * kind.bytes) {
        for (size_t block = 0; block < across; ++block) {
            Pixels pixels;
            kind.decode(in.take(kind.bytes), pixels);
            for (size_t y = 0; y < 4; ++y)
                memcpy(&band[y * rowBytes + block * 16], pixels[4 * y], 16);
        }
        for (size_t y = 0; y < 4; ++y)
            rows.put(&band[y * rowBytes], size_t(info->BytesPerPlane));
    }
    return rows.result();
}
