/*
 * Builds IFF pictures chunk by chunk and lists the type, size and colours that each must load as,
 * next to pictures that are saved and loaded again. A basic file has one row. The helpers for
 * changing palettes and for inks take such a file and insert their chunk in front of BODY, so that
 * it is known before the pixels are read.
 */
#include "tests/formats/cases.h"

namespace {

void coded(TVK_SAVE_PARAMS& params)
{
    params.Compression = 1;
}

typedef std::string Bytes;

// The length counts the data without the zero that fills an odd chunk up to an even size: three
// bytes are stored as length 3 and four bytes.
Bytes chunk(const Bytes& name, const Bytes& data)
{
    return name + be32(uint32_t(data.size())) + data + Bytes(data.size() & 1, '\0');
}

// One row of up to 16 pixels. Masking 1 adds a plane to it.
Bytes file(const Bytes& kind, int width, int planes, int masking, const Bytes& colours, uint32_t viewMode,
           const Bytes& row)
{
    // Width and height are words whose high byte is fixed at 0, so the width must stay below 256.
    const Bytes header =
        bytes({0, width, 0, 1, 0, 0, 0, 0, planes, masking, 0, 0, 0, 0, 1, 1, 0, width, 0, 1});
    return "FORM" + be32(0) + kind + chunk("BMHD", header) + (colours.empty() ? "" : chunk("CMAP", colours)) +
           chunk("CAMG", be32(viewMode)) + chunk("BODY", row);
}

// Two pixels, the second of them in colour 1, in each of two lines.
Bytes striped(const Bytes& changes)
{
    Bytes whole = file("ILBM", 2, 1, 0, bytes({255, 0, 0, 255, 255, 255}), 0, bytes({0x40, 0, 0x40, 0}));
    // The low byte of the height: 12 bytes of FORM and kind, 8 of the chunk's head, then the width
    // at 20 and the height at 22.
    whole[23] = 2;  // the height
    return whole.insert(whole.find("BODY"), changes);
}

// The second line changes colour 1. Coded changes come as a tree of words and the codes' bits.
Bytes changes(bool isCoded, int size, const Bytes& data)
{
    // The range of changed colours is 1 to 1 and the total is one change. `size` 1 stands for
    // words with 4 bits a channel, 2 for colours with 8 bits.
    return chunk("PCHG", be16(isCoded) + be16(size) + be16(0) + be16(2) + be16(1) + be16(1) + be16(1) +
                             be16(1) + be32(1) + data);
}

Bytes withInks(Bytes whole, const Bytes& inks)
{
    return whole.insert(whole.find("BODY"), chunk("CMYK", inks));
}

// One bit for each line from the highest on, filled up to 32 bits: 0x40 leaves the first line
// alone and marks the second.
const Bytes secondLine = bytes({0x40, 0, 0, 0});
// Gives the same eight bytes as the uncoded case. The first ten are the tree, walked from its last
// word: a 1 bit yields the word's value, a 0 bit steps back a word, and one with 0x100 set yields
// its low byte at once. So 0x79, bits 01 1 1 1 001, gives 0x40, 0, 0, 0, 1, and the rest gives 0,
// 0x10, 0xF0.
const Bytes codes = bytes({1, 0x10, 0, 0xF0, 0, 1, 0, 0x40, 0, 0, 0x79, 0x80, 0x80, 0});

const Colour black = {0, 0, 0, 255}, white = {255, 255, 255, 255}, red = {255, 0, 0, 255},
             green = {0, 255, 0, 255};
const Bytes redAndWhite = bytes({255, 0, 0, 255, 255, 255});

// The planes of a row follow each other, lowest bit first. In "hold and modify" the pixels are 33,
// 17 and 0: the first sets red to 1, which is 17 of 255, the second sets blue to 1 and keeps that
// red, and the third takes colour 0. In "half bright" they are 32, 33 and 0, where 32 halves the
// colour.
const CaseRows rows(
    {
        {"iff", tvkTypeBit, 3, 2},
        {"iff", tvkTypeGrey, 47, 33, 0, {}, 256, tvkTypePalette},
        {"iff", tvkTypePalette, 47, 33, 0, {}, 5},
        {"iff", tvkTypeRgb, 1, 1},
        {"iff", tvkTypePalette, 47, 33, 0, coded},
        {"iff", tvkTypeRgb, 47, 33, 0, coded},
    },
    {
        {"iff",
         "half bright",
         file("ILBM", 3, 6, 0, redAndWhite, 0, bytes({0x40, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xC0, 0})),
         tvkTypePalette,
         3,
         1,
         {{127, 0, 0, 255}, {127, 127, 127, 255}, red}},
        {"iff",
         "hold and modify",
         file("ILBM", 3, 6, 0, redAndWhite, 0x800, bytes({0xC0, 0, 0, 0, 0, 0, 0, 0, 0x40, 0, 0x80, 0})),
         tvkTypeRgb,
         3,
         1,
         {{17, 0, 0, 255}, {17, 0, 17, 255}, red}},
        {"iff",
         "plane with a mask",
         file("ILBM", 2, 1, 1, {}, 0, bytes({0x40, 0, 0xFF, 0xFF})),
         tvkTypeBit,
         2,
         1,
         {black, white}},
        {"iff",
         "colours as inks",
         withInks(file("ILBM", 2, 1, 0, {}, 0, bytes({0x40, 0})), bytes({9, 9, 9, 255, 0, 255, 255, 0})),
         tvkTypePalette,
         2,
         1,
         {black, red}},
        {"iff",
         "bytes, odd width",
         file("PBM ", 3, 8, 0, redAndWhite, 0, bytes({1, 0, 77, 0})),
         tvkTypePalette,
         3,
         1,
         {white, red, red}},
        {"iff",
         "a palette for each line",
         striped(chunk("SHAM", be16(0) + be16(0xF00) + be16(0xFFF) + Bytes(28, '\0') + be16(0xF00) +
                                   be16(0x0F0) + Bytes(28, '\0'))),
         tvkTypeRgb,
         2,
         2,
         {red, white, red, green}},
        {"iff",
         "colours that change",
         striped(changes(false, 1, secondLine + bytes({1, 0, 0x10, 0xF0}))),
         tvkTypeRgb,
         2,
         2,
         {red, white, red, green}},
        {"iff",
         "colours of 8 bits that change",
         striped(changes(false, 2, secondLine + be16(1) + be16(1) + bytes({0, 10, 20, 30}))),
         tvkTypeRgb,
         2,
         2,
         {red, white, red, {10, 30, 20, 255}}},
        {"iff",
         "coded changes",
         striped(changes(true, 1, be32(10) + be32(8) + codes)),
         tvkTypeRgb,
         2,
         2,
         {red, white, red, green}},
    });

}  // namespace
