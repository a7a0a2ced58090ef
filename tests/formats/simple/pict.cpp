/*
 * Builds PICT files command by command and lists the picture that each must load as. Two kinds of
 * file are used: file() leaves the frame empty, while framed() gives the page a size, on which
 * several bitmaps can be put together. The small builders below join opcodes, rectangles, pixel
 * maps and packed rows, and many of the lengths in them have to agree with the bytes that follow.
 * Cases that end in tvkPictureHoldsMore draw more than the loaded picture shows.
 */
#include "tests/formats/cases.h"
#include "tests/support/jpegfile.h"

namespace {

typedef std::string Bytes;

Bytes file(const Bytes& commands)
{
    // 512 bytes that programs may use freely, 2 for the size and 8 for the frame, all zero.
    return Bytes(522, '\0') + commands;
}
// The version command of the second version and its header with 24 bytes of data. From here on
// opcodes have two bytes.
const Bytes second = be16(0x11) + be16(0x2FF) + be16(0xC00) + Bytes(24, '\0');
const Bytes places = Bytes(18, '\0');  // from where to where, and how

// Rectangles are stored as top, left, bottom, right, so the size is turned into the far edges.
Bytes box(int left, int top, int width, int height)
{
    return be16(top) + be16(left) + be16(top + height) + be16(left + width);
}

Bytes framed(int width, int height, const Bytes& commands)
{
    // Ends with the closing command 0xFF, so `commands` must not bring one.
    return Bytes(514, '\0') + box(0, 0, width, height) + second + commands + be16(0xFF);
}

// A row of black and white pixels that is drawn from `left` and `top` on.
Bytes bitRow(int left, int top, int width, int bits, int mode = 0, int height = 1, const Bytes& region = {})
{
    // Opcode 0x99 is 0x98 with a region behind the mode, so the two must change together. Rows of
    // fewer than 8 bytes are not packed, which is why the two bytes of pixels have no count in
    // front. Only the last rectangle uses `height`: one row is stretched over that many lines of
    // the page.
    return be16(region.empty() ? 0x98 : 0x99) + be16(2) + box(left, top, width, 1) +
           box(left, top, width, 1) + box(left, top, width, height) + be16(mode) + region + bytes({bits, 0});
}

// QuickTime's matrix moves a picture to its place. Behind it comes what other computers show.
Bytes jpegBand(int top, int grey)
{
    // The matrix has 16 bits behind the point, except for its last column, where 1 is 1 << 30. The
    // next to last value moves the picture down by `top` lines.
    const int one = 1 << 16;
    Bytes matrix;
    for (const int value : {one, 0, 0, 0, one, 0, 0, top * one, 1 << 30})
        matrix += be32(uint32_t(value));
    // 154 bytes stand in front of the JPEG data: 2 + 36 for the matrix, 12, 2 for the mode, 8 for
    // the source, 8, and 86 for the description. band() fills the same room with zeros.
    const Bytes data = be16(0) + matrix + Bytes(12, '\0') + be16(0x40) + box(0, 0, 2, 2) + Bytes(8, '\0') +
                       Bytes(86, 'd') + makeJpeg({2, 2, grey, 1});
    // The bits behind it would paint the same two by two pixels black. The case expects the greys,
    // so they must be passed over once the JPEG picture has been read.
    return be16(0x8200) + be32(uint32_t(data.size())) + data + Bytes(data.size() & 1, '\0') +
           bitRow(0, top, 2, 0xFF, 0, 2);
}

Bytes band()
{
    const Bytes data = Bytes(154, '\0') + makeJpeg({1, 1, 128, 1});
    return be16(0x8200) + be32(uint32_t(data.size())) + data + Bytes(data.size() & 1, '\0');
}

Bytes bounds(int width, int height)
{
    return be16(0) + be16(0) + be16(height) + be16(width);
}

// The top bit of the row's length tells a pixel map from plain bits. Beyond 8 bits a pixel holds
// its colour directly, with type 16 and the bits shared among the components: 16 bits and 3
// components give 5 each. At 8 bits and below it is a number in a colour table, which the caller
// has to add.
Bytes pixelMap(int rowBytes, int width, int height, int packing, int pixelSize, int components)
{
    return be16(rowBytes | 0x8000) + bounds(width, height) + be16(0) + be16(packing) + be32(0) +
           be32(72 << 16) + be32(72 << 16) + be16(pixelSize > 8 ? 16 : 0) + be16(pixelSize) +
           be16(components) + be16(pixelSize > 8 ? pixelSize / components : pixelSize) + Bytes(12, '\0');
}

// Direct colours have no table. Four bytes of an address that means nothing in a file come first,
// and the places follow the map at once.
Bytes direct(int rowBytes, int width, int packing, int pixelSize, int components)
{
    return be16(0x9A) + be32(255) + pixelMap(rowBytes, width, 1, packing, pixelSize, components) + places;
}

// Red and green.
const Bytes colourTable = be32(0) + be16(0) + be16(1) + be16(1) + be16(0) + be16(0xFF00) + be16(0) + be16(0) +
                          be16(0xFFFF) + be16(0) + be16(0);
// A comment of one byte and the byte that fills it up, and a pattern with a picture of its own.
const Bytes before = be16(0xA1) + be16(0) + be16(1) + "c" + '\0' + be16(0x12) + be16(1) + Bytes(8, '\0') +
                     pixelMap(8, 8, 1, 0, 8, 1) + colourTable + bytes({2, 0xF9, 0, 0});

// All columns from 0 to 2 but the middle one.
const Bytes gap = be16(36) + box(0, 0, 3, 1) + [] {
    Bytes lines;
    for (const int y : {0, 1})
        lines += be16(y) + be16(0) + be16(1) + be16(2) + be16(3) + be16(0x7FFF);
    return lines + be16(0x7FFF);
}();

// The colour table lists green as number 1 before red as number 0, so colours have to be placed by
// their number and not by their order.
const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, red = {255, 0, 0, 255},
             green = {0, 255, 0, 255};

// Packed rows start with their length. A count below 128 copies one more than itself, one above
// 128 repeats the next value 257 minus count times, and 0x80 does nothing. So 5, 0, 1, 0xFC, 2,
// 0x80 gives 1 and five times 2: two pixels, stored as all reds, then all greens, then all blues.
// In "words" the same counts apply to units of 16 bits. In "not packed" the first byte of the
// pixel is filler, and its 0 must not be taken for alpha. In "black bits over colours" mode 1
// draws only the set bits.
const CaseRows rows({}, {
                            {"pict",
                             "bits, first version",
                             file(be16(0x1101) + bytes({1}) + be16(10) + Bytes(8, '\0') + bytes({0x90}) +
                                  be16(2) + bounds(3, 2) + places + bytes({0x40, 0, 0x80, 0})),
                             tvkTypeBit,
                             3,
                             2,
                             {white, black, white, black, white, white}},
                            {"pict",
                             "colours behind other commands",
                             file(second + before + be16(0x99) + pixelMap(8, 3, 1, 0, 8, 1) + colourTable +
                                  places + be16(10) + Bytes(8, '\0') + bytes({5, 1, 0, 1, 0xFB, 0})),
                             tvkTypePalette,
                             3,
                             1,
                             {red, green, red}},
                            {"pict",
                             "narrow colours",
                             file(second + direct(8, 2, 0, 32, 3) + bytes({5, 0, 1, 0xFC, 2, 0x80})),
                             tvkTypeRgb,
                             2,
                             1,
                             {{1, 2, 2, 255}, {2, 2, 2, 255}}},
                            {"pict",
                             "more drawn behind the first bitmap",
                             file(second + direct(8, 2, 0, 32, 3) + bytes({5, 0, 1, 0xFC, 2, 0x80}) + before),
                             tvkTypeRgb,
                             2,
                             1,
                             {{1, 2, 2, 255}, {2, 2, 2, 255}},
                             false,
                             tvkPictureHoldsMore},
                            {"pict",
                             "with alpha",
                             file(second + direct(8, 2, 4, 32, 4) + bytes({9, 7, 0, 255, 1, 2, 3, 4, 5, 6})),
                             tvkTypeRgba,
                             2,
                             1,
                             {{1, 3, 5, 0}, {2, 4, 6, 255}}},
                            {"pict",
                             "not packed",
                             file(second + direct(4, 1, 0, 32, 3) + bytes({0, 1, 2, 3})),
                             tvkTypeRgba,
                             1,
                             1,
                             {{1, 2, 3, 255}}},
                            {"pict",
                             "words",
                             file(second + direct(8, 4, 0, 16, 3) + bytes({6, 0xFE, 0x7C, 0, 0, 3, 0xE0})),
                             tvkTypeRgb,
                             4,
                             1,
                             {red, red, red, green}},
                            {"pict",
                             "JPEG",
                             file(second + be16(0x8200) + Bytes(158, '\0') + makeJpeg({1, 1, 128, 1})),
                             tvkTypeGrey,
                             1,
                             1,
                             {{128, 128, 128, 255}}},
                            {"pict",
                             "JPEG in bands",
                             file(second + band() + band() + be16(0xFF)),
                             tvkTypeGrey,
                             1,
                             1,
                             {{128, 128, 128, 255}},
                             false,
                             tvkPictureHoldsMore},
                            {"pict",
                             "bits in bands, on a larger page",
                             framed(3, 3, bitRow(0, 0, 3, 0x40) + bitRow(0, 1, 3, 0x80)),
                             tvkTypeBit,
                             3,
                             3,
                             {white, black, white, black, white, white, white, white, white}},
                            {"pict",
                             "JPEG in bands, with notices",
                             framed(2, 4, jpegBand(0, 50) + jpegBand(2, 200)),
                             tvkTypeGrey,
                             2,
                             4,
                             {{50, 50, 50, 255},
                              {50, 50, 50, 255},
                              {50, 50, 50, 255},
                              {50, 50, 50, 255},
                              {200, 200, 200, 255},
                              {200, 200, 200, 255},
                              {200, 200, 200, 255},
                              {200, 200, 200, 255}}},
                            {"pict",
                             "black bits over colours",
                             framed(3, 1,
                                    be16(0x98) + pixelMap(8, 3, 1, 0, 8, 1) + colourTable + box(0, 0, 3, 1) +
                                        box(0, 0, 3, 1) + be16(0) + bytes({5, 1, 0, 1, 0xFB, 0}) +
                                        bitRow(0, 0, 3, 0x40, 1)),
                             tvkTypeRgb,
                             3,
                             1,
                             {red, black, red}},
                            {"pict",
                             "clipped to a region",
                             framed(3, 1, bitRow(0, 0, 3, 0) + bitRow(0, 0, 3, 0xE0, 0, 1, gap)),
                             tvkTypeRgb,
                             3,
                             1,
                             {black, white, black}},
                            {"pict",
                             "with a line",
                             framed(1, 1, bitRow(0, 0, 1, 0x80) + be16(0x20) + Bytes(8, '\0')),
                             tvkTypeBit,
                             1,
                             1,
                             {black},
                             false,
                             tvkPictureHoldsMore},
                        });

}  // namespace
