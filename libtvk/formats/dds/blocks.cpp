/*
 * Turns block-compressed textures into rows of pixels. tvkLoadBlocks looks up block size, pixel
 * size and decoder by the coding's number, announces the pixel layout through InitializeReadBlock,
 * then decodes one row of blocks at a time into a band four pixel rows high and passes the band's
 * rows to a RowFeeder. The decoders for blocks with alpha run the colour decoder first and then
 * write alpha over its result. DDSExtract only maps a FourCC to a coding.
 */
#include "libtvk/formats/dds/blocks.h"

#include <algorithm>

namespace {

// Decodes a block into 4 rows of 4 pixels, rowBytes apart.
typedef void (*Decode)(const unsigned char* block, unsigned char* pixels, size_t rowBytes);

// Two colours of 5-6-5 bits and for each pixel an index to one of them or to an interpolated value.
template <bool canBeClear>
void decodeColours(const unsigned char* block, unsigned char* pixels, size_t rowBytes)
{
    const int words[2] = {block[0] | block[1] << 8, block[2] | block[3] << 8};
    // The order of the two colours selects the mode: if the first word is not greater, index 2 is
    // the plain average and index 3 is transparent. DXT3 and DXT5 have their own alpha, so they
    // pass false.
    const bool hasClear = canBeClear && words[0] <= words[1];
    unsigned char colours[4][4];
    for (int i = 0; i < 2; ++i) {
        const int red = words[i] >> 11, green = words[i] >> 5 & 63, blue = words[i] & 31;
        // Repeating the top bits at the bottom stretches the range to 0 to 255: red 31 gives 248 |
        // 7 = 255.
        colours[i][0] = (unsigned char)(red << 3 | red >> 2);
        colours[i][1] = (unsigned char)(green << 2 | green >> 4);
        colours[i][2] = (unsigned char)(blue << 3 | blue >> 2);
        colours[i][3] = 255;
    }
    for (int c = 0; c < 4; ++c) {
        const int a = colours[0][c], b = colours[1][c];
        colours[2][c] = (unsigned char)(hasClear ? (a + b) / 2 : (2 * a + b + 1) / 3);
        colours[3][c] = (unsigned char)((a + 2 * b + 1) / 3);
    }
    colours[3][3] = hasClear ? 0 : 255;
    // Each row has one index byte, with the leftmost pixel in its lowest two bits.
    for (int y = 0; y < 4; ++y, pixels += rowBytes)
        for (int x = 0; x < 4; ++x)
            memcpy(pixels + 4 * x, colours[block[4 + y] >> 2 * x & 3], 4);
}

// Two levels and for each pixel an index to one of them or to an interpolated value.
template <int pixelBytes>
void decodeLevels(const unsigned char* block, unsigned char* pixels, size_t rowBytes)
{
    const int a = block[0], b = block[1];
    // If a > b, six mixtures fill places 2 to 7. Otherwise there are four, and places 6 and 7 keep
    // 0 and 255. For a = 100 and b = 200 the mixtures are 120, 140, 160 and 180.
    const int mixtures = a > b ? 6 : 4, parts = mixtures + 1;
    int levels[8] = {a, b, 0, 0, 0, 0, 0, 255};
    for (int i = 1; i <= mixtures; ++i)
        levels[i + 1] = ((parts - i) * a + i * b + parts / 2) / parts;
    // The 16 indexes of three bits cross byte borders, so all 48 bits are gathered first and then
    // used up from the lowest.
    uint64_t numbers = 0;
    for (int i = 0; i < 6; ++i)
        numbers |= uint64_t(block[2 + i]) << 8 * i;
    for (int y = 0; y < 4; ++y, pixels += rowBytes)
        for (int x = 0; x < 4; ++x, numbers >>= 3)
            pixels[x * pixelBytes] = (unsigned char)levels[numbers & 7];
}

void decodeDxt3(const unsigned char* block, unsigned char* pixels, size_t rowBytes)
{
    // Must come before the alpha loop, because it sets every pixel's alpha to 255.
    decodeColours<false>(block + 8, pixels, rowBytes);
    // Four bits per pixel, the left one of each pair in the low half. Times 17 maps 15 to 255 and
    // 8 to 136.
    for (int y = 0; y < 4; ++y, pixels += rowBytes)
        for (int x = 0; x < 4; ++x)
            pixels[4 * x + 3] = (unsigned char)((block[2 * y + x / 2] >> 4 * (x % 2) & 15) * 17);
}

void decodeDxt5(const unsigned char* block, unsigned char* pixels, size_t rowBytes)
{
    decodeColours<false>(block + 8, pixels, rowBytes);
    decodeLevels<4>(block, pixels + 3, rowBytes);
}

void decodeRedGreen(const unsigned char* block, unsigned char* pixels, size_t rowBytes)
{
    decodeLevels<3>(block, pixels, rowBytes);
    // The third byte of each pixel is not written; it keeps the zero from the creation of the
    // band.
    decodeLevels<3>(block + 8, pixels + 1, rowBytes);
}

// In the order of BlockCoding.
const struct {
    size_t blockBytes, pixelBytes;
    Decode decode;
} codings[] = {
    {8, 4, decodeColours<true>}, {16, 4, decodeDxt3},     {16, 4, decodeDxt5},
    {8, 1, decodeLevels<1>},     {16, 3, decodeRedGreen},
};

}  // namespace

size_t tvkBlockBytes(BlockCoding coding)
{
    return codings[int(coding)].blockBytes;
}

short tvkLoadBlocks(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, BlockCoding coding)
{
    const auto& kind = codings[int(coding)];
    info->Flags = 0;
    info->NumberOfPlanes = 1;
    info->BytesPerPlane = 0;
    info->BitsPerPlane = int16_t(8 * kind.pixelBytes);
    if (const short stop = InitializeReadBlock(context, info))
        return stop;

    RowFeeder rows(context, *info);
    // Partly used blocks count as whole ones: a width of 5 takes two blocks, so the band is 8
    // pixels wide.
    const size_t across = (size_t(info->Width) + 3) / 4, down = (size_t(info->Height) + 3) / 4;
    const size_t rowBytes = across * 4 * kind.pixelBytes;
    std::vector<unsigned char> band(4 * rowBytes);
    ByteReader in(stream, across * down * kind.blockBytes);
    // Stops before a row of blocks that is not complete in the data; the feeder's result then
    // tells how the load ended.
    while (!rows.done() && in.left() >= across * kind.blockBytes) {
        for (size_t i = 0; i < across; ++i)
            kind.decode(in.take(kind.blockBytes), &band[i * 4 * kind.pixelBytes], rowBytes);
        for (size_t y = 0; y < 4; ++y)
            rows.put(&band[y * rowBytes], size_t(info->BytesPerPlane));
    }
    return rows.result();
}

short DDSExtract(_tvk_iostream_* stream, _ld_fileio* context, _ld_info* info, uint32_t fourCC)
{
    const BlockCoding coding = fourCC == le32Of("DXT1")   ? BlockCoding::Dxt1
                               : fourCC == le32Of("DXT5") ? BlockCoding::Dxt5
                                                          : BlockCoding::Dxt3;
    return tvkLoadBlocks(stream, context, info, coding);
}
